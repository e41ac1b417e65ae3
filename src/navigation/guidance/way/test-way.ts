import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import type { Step, StepAction } from "../journey/step.ts";
import type { Link } from "./link.ts";

export type Metres = readonly [east: number, north: number];

const origin = { latitude: 31.23, longitude: 121.47 };
const metresPerDegree = 111_194.93;

/** A place so many metres east and north of a street corner. */
export const place = ([east, north]: Metres): LatLng => ({
  latitude: origin.latitude + north / metresPerDegree,
  longitude: origin.longitude + east / (metresPerDegree * Math.cos((origin.latitude * Math.PI) / 180)),
});

export const linkOf = (points: readonly Metres[], fields: Partial<Link> = {}): Link => ({
  length: points.reduce(
    (sum, [x, y], i) => sum + Math.hypot(x - points[i - (i && 1)]![0], y - points[i - (i && 1)]![1]),
    0,
  ),
  coordinates: points.map(place),
  hasTrafficLight: false,
  ...fields,
});

export const stepOf = (links: readonly Link[], action: StepAction = "straight", iconType?: number): Step => ({
  instruction: "",
  distance: links.reduce((sum, { length }) => sum + length, 0),
  duration: 0,
  points: links.flatMap(({ coordinates }) => coordinates),
  action,
  links,
  iconType,
});

const zhongshan = { roadName: "中山路" };
const renmin = { roadName: "人民路" };

/** A street with lights to cross, a turn, a curve to the right and another street: 286 m with all that a walk brings. */
export const goldenWay: readonly Step[] = [
  stepOf(
    [
      linkOf(
        [
          [0, 0],
          [0, 60],
        ],
        zhongshan,
      ),
      linkOf(
        [
          [0, 60],
          [0, 100],
        ],
        { ...zhongshan, hasTrafficLight: true },
      ),
    ],
    "turnRight",
  ),
  stepOf([
    linkOf(
      [
        [0, 100],
        [0, 112],
      ],
      { roadName: "无名道路", formWay: 2 },
    ),
    linkOf(
      [
        [0, 112],
        [40, 112],
      ],
      renmin,
    ),
    linkOf(
      [
        [40, 112],
        [70, 112],
        [85, 106],
        [92, 92],
        [92, 60],
      ],
      renmin,
    ),
  ]),
  stepOf(
    [
      linkOf(
        [
          [92, 60],
          [92, 20],
        ],
        { roadName: "公园路" },
      ),
    ],
    "arrive",
  ),
];
