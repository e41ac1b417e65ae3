import { isNamed } from "../../../positioning/map-sdk/road-name.ts";
import type { Step, StepFacility } from "../journey/step.ts";
import type { Link, LinkFacilityAction } from "./link.ts";

/** What the map SDK's number of a step says of the ground after it. */
type GroundChange = { readonly enter?: StepFacility; readonly exit?: StepFacility; readonly next?: StepFacility };

const groundChanges: Readonly<Record<number, GroundChange>> = {
  30: { enter: "overpass" },
  31: { enter: "underpass" },
  48: { enter: "building" },
  56: { exit: "overpass" },
  57: { exit: "underpass" },
  49: { exit: "building" },
  29: { next: "crosswalk" },
  34: { next: "escalator" },
  52: { next: "escalator" },
  35: { next: "elevator" },
  50: { next: "elevator" },
  43: { next: "stairs" },
  51: { next: "stairs" },
  47: { next: "subway" },
  ...Object.fromEntries([32, 33, 36, 37, 38, 42, 44, 45, 46].map((code) => [code, { next: "unknown" }])),
};

export const facilityNames: Readonly<Partial<Record<StepFacility, string>>> = {
  crosswalk: "人行横道",
  overpass: "过街天桥",
  underpass: "地下通道",
  stairs: "阶梯",
  escalator: "扶梯",
  elevator: "电梯",
  building: "建筑物",
  subway: "地铁通道",
  trafficLight: "红绿灯路口",
};

/** What each step lies on. A bridge or a tunnel lasts until it is left, anything else for one step. */
export function facilitiesByStep(steps: readonly Step[]): (StepFacility | undefined)[] {
  let ongoing: StepFacility | undefined;
  let once: StepFacility | undefined;
  return steps.map(({ iconType }) => {
    const { enter, exit, next } = groundChanges[iconType ?? -1] ?? {};
    const current = once ?? ongoing ?? exit;
    if (enter) ongoing = enter;
    else if (exit) ongoing = undefined;
    once = next;
    return current;
  });
}

/** The steps' links with what they lie on, the name they are called by, and where the ground changes after them. */
export function annotateLinks(steps: readonly Step[], facilities: readonly (StepFacility | undefined)[]): Link[][] {
  const ground = steps.flatMap(({ links = [] }, step) => links.map(() => facilities[step]));
  let place = 0;
  return steps.map(({ links = [] }, step) =>
    links.map((link) => {
      const facility = facilities[step];
      const isLast = ++place === ground.length;
      return {
        ...link,
        facility,
        roadName: nameOn(facility, link.roadName),
        facilityAction: isLast ? undefined : changeOfGround(facility, ground[place]),
      };
    }),
  );
}

function nameOn(facility: StepFacility | undefined, road: string | undefined) {
  const hasOwnName = facility === "overpass" || facility === "underpass" || !isNamed(road);
  return (hasOwnName && facility && facilityNames[facility]) || road;
}

function changeOfGround(from: StepFacility | undefined, to: StepFacility | undefined): LinkFacilityAction | undefined {
  if (from === to) return undefined;
  if (to === "overpass") return "enterOverpass";
  if (to === "underpass") return "enterUnderpass";
  if (from === "overpass") return "exitOverpass";
  return from === "underpass" ? "exitUnderpass" : undefined;
}
