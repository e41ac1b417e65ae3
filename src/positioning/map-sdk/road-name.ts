const unnamedRoad = "无名道路";

/** The map SDK names what has no name. */
export const isNamed = (road: string | undefined): road is string => !!road && road !== unnamedRoad;
