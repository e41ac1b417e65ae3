const names = ["北", "东北", "东", "东南", "南", "西南", "西", "西北"] as const;

/** The eighth of the compass in which a bearing lies, its lower bound included. */
export const compassName = (bearing: number) => names[Math.floor((bearing + 22.5) / 45) % 8] ?? "北";
