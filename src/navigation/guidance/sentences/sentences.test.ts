import { expect, test } from "vitest";
import { analyzeLinks } from "../way/analyze-links.ts";
import type { SubLink } from "../way/sub-link.ts";
import { goldenWay, linkOf, type Metres, stepOf } from "../way/test-way.ts";
import { isTurn } from "../way/turn-direction.ts";
import { splitLink } from "../way/split-link.ts";
import { normalizeSpokenNumbers } from "./chinese-numbers.ts";
import * as journey from "./journey-sentences.ts";
import * as measures from "../../../positioning/spoken-measures.ts";
import {
  describeCrossingAhead,
  describeCurrentManeuver,
  describeFollowRoad,
  describeUpcomingPassage,
  describeUpcomingTurn,
  type PlaceAhead,
} from "./way-sentences.ts";

const way = {
  describeFollowRoad,
  describeUpcomingPassage,
  describeCurrentManeuver,
  describeUpcomingTurn,
  describeCrossingAhead,
};
type Fields = Omit<PlaceAhead, "subLink">;
const plain = splitLink(
  linkOf([
    [0, 0],
    [40, 0],
  ]),
  0,
  0,
)[0]!;
const crossing: Partial<SubLink> = { crossing: true, boundary: "straight" };

test.each<[keyof typeof way, Fields, Partial<SubLink> | undefined, string]>([
  ["describeFollowRoad", { dist: 35.9 }, { road: "中山路" }, "沿中山路前行35米"],
  ["describeFollowRoad", { dist: 35 }, { road: "无名道路" }, "沿当前道路前行35米"],
  ["describeFollowRoad", { dist: 35 }, { road: "" }, "沿当前道路前行35米"],
  ["describeFollowRoad", {}, undefined, "沿当前道路前行0米"],
  ["describeFollowRoad", { dist: NaN }, {}, "沿当前道路前行0米"],

  ["describeUpcomingPassage", { dist: 20 }, { facilityAction: "enterOverpass" }, "前方20米上天桥"],
  ["describeUpcomingPassage", { dist: 0.9 }, { facilityAction: "exitOverpass" }, "现在下天桥"],
  ["describeUpcomingPassage", { dist: 1.9 }, { facilityAction: "enterUnderpass" }, "前方1米进地下通道"],
  ["describeUpcomingPassage", {}, { facilityAction: "exitUnderpass" }, "现在出地下通道"],
  ["describeUpcomingPassage", { dist: 20 }, {}, ""],

  ["describeCurrentManeuver", {}, undefined, "进入弯道"],
  ["describeCurrentManeuver", { linkTurn: "straight", cat: "line" }, undefined, "现在直行"],
  ["describeCurrentManeuver", { linkTurn: "straight", cat: "line" }, { ...crossing, type: "passby" }, "现在经过路口"],
  [
    "describeCurrentManeuver",
    { linkTurn: "straight", cat: "line" },
    { ...crossing, type: "uncertain" },
    "现在路口直行，注意安全",
  ],
  [
    "describeCurrentManeuver",
    { linkTurn: "straight", cat: "line" },
    { ...crossing, type: "turnAndCross", tl: true },
    "现在过红绿灯路口",
  ],
  [
    "describeCurrentManeuver",
    { linkTurn: "straight", cat: "line" },
    { ...crossing, type: "crossAndTurn", tl: true, n: 3 },
    "现在红绿灯路口过马路后直行，然后再过 2 个红绿灯",
  ],
  ["describeCurrentManeuver", { linkTurn: "turnRight", cat: "line" }, {}, "现在向右转弯，向东前行"],
  [
    "describeCurrentManeuver",
    { linkTurn: "turnRight", cat: "line", trafficLight: true },
    {},
    "现在先向右转弯，再过红绿灯路口",
  ],
  ["describeCurrentManeuver", { linkTurn: "slightLeft", cat: "line" }, { points: [] }, "现在向左前方移动"],
  [
    "describeCurrentManeuver",
    { linkTurn: "turnRight", cat: "curve" },
    { acc: -70, pathLen: 63.5 },
    "进入向左弯道，长度64米",
  ],
  ["describeCurrentManeuver", { linkTurn: "sharpLeft" }, undefined, "进入向左弯道"],

  ["describeUpcomingTurn", { dist: 20 }, {}, ""],
  ["describeUpcomingTurn", { dist: 20.7, linkTurn: "sharpRight", cat: "line" }, {}, "前方20米，向右转弯"],
  ["describeUpcomingTurn", { dist: 0.9, linkTurn: "turnLeft", cat: "line" }, {}, "现在向左转弯"],
  ["describeUpcomingTurn", { dist: 20, linkTurn: "turnLeft", cat: "curve" }, {}, "前方20米有向左弯道"],
  ["describeUpcomingTurn", { linkTurn: "turnRight", cat: "curve" }, {}, "前方向右弯道，请沿着弯道缓慢向右前行"],

  ["describeCrossingAhead", { dist: 20 }, undefined, "前方有路口，继续直行，注意安全"],
  [
    "describeCrossingAhead",
    { dist: 20, trafficLight: true, linkTurn: "straight" },
    {},
    "前方有红绿灯路口，继续直行，注意安全",
  ],
  ["describeCrossingAhead", { dist: 20, linkTurn: "turnLeft" }, {}, "前方20米，向左转弯"],
  [
    "describeCrossingAhead",
    { dist: 20 },
    { ...crossing, type: "passby", boundary: "turnLeft" },
    "前方20米，经过路口，向左转弯",
  ],
  // The turn at a piece's start is no turn at its end.
  [
    "describeCrossingAhead",
    { dist: 29 },
    { ...crossing, type: "passby", direction: "turnRight" },
    "前方29米，经过路口，继续直行",
  ],
  ["describeCrossingAhead", { dist: 29 }, { type: "passby", direction: "turnRight" }, "前方29米，经过路口，向右转弯"],
  ["describeCrossingAhead", { dist: 0.9 }, { ...crossing, type: "uncertain" }, "路口直行"],
  ["describeCrossingAhead", { dist: 9 }, { ...crossing, type: "uncertain" }, "前方9米有路口，继续直行，注意安全"],
  ["describeCrossingAhead", { dist: 9 }, { type: "uncertain", boundary: "turnRight" }, "前方9米，向右转弯"],
  [
    "describeCrossingAhead",
    { dist: 9 },
    { type: "turnAndCross", boundary: "turnLeft", tl: true },
    "前方9米，先向左转弯，再过红绿灯路口",
  ],
  ["describeCrossingAhead", { dist: 0 }, { ...crossing, type: "turnAndCross" }, "过路口"],
  [
    "describeCrossingAhead",
    { dist: 25 },
    { ...crossing, type: "crossAndTurn", tl: true, n: 1, exitDir: "turnLeft" },
    "前方25米，红绿灯路口过马路后向左转弯",
  ],
])("%s %o, %o: %s", (name, fields, piece, sentence) => {
  expect(way[name]({ ...fields, subLink: piece && { ...plain, ...piece } })).toBe(sentence);
});

test.each<{ what: string; way: Metres[]; words: string[] }>([
  {
    what: "in an underpass two corners lie side by side",
    way: [
      [0, 0],
      [0, 40],
      [5, 41],
      [5, 0],
    ],
    words: ["现在向右转弯，再向右转弯，向南前行"],
  },
  {
    what: "stairs come back beside themselves",
    way: [
      [0, 0],
      [0, 18],
      [-4, 22],
      [-6, -20],
    ],
    words: ["现在向左转弯，再向左转弯，向南前行"],
  },
  {
    what: "the first of two corners is the sharper one",
    way: [
      [0, 0],
      [0, 40],
      [6, 37],
      [2, 0],
    ],
    words: ["现在向右转弯，再向右转弯，向南前行"],
  },
  {
    what: "the way ends right behind two corners",
    way: [
      [0, 0],
      [0, 40],
      [4, 40],
      [4, 34],
    ],
    words: ["现在向右转弯，再向右转弯，向南前行"],
  },
  {
    what: "a landing is long enough for two turns",
    way: [
      [0, 0],
      [0, 40],
      [10, 40],
      [10, 0],
    ],
    words: ["现在向右转弯，向东前行", "现在向右转弯，向南前行"],
  },
  {
    what: "one sharp corner",
    way: [
      [0, 0],
      [0, 40],
      [30, 15],
    ],
    words: ["现在向右转弯，向东南前行"],
  },
])("who obeys the words goes on as the way does where $what", ({ way: points, words }) => {
  const links = points.slice(1).map((to, i) => linkOf([points[i]!, to]));
  const { subLinks } = analyzeLinks([stepOf(links, "arrive")]);
  const turns = subLinks.flatMap(({ boundary, index }) =>
    isTurn(boundary) ? [{ linkTurn: boundary, cat: "line" as const, subLink: subLinks[index + 1] }] : [],
  );
  expect(turns.map(describeCurrentManeuver)).toEqual(words);
  expect(turns.map((turn) => describeUpcomingTurn({ ...turn, dist: 0 }))).toEqual(
    words.map((text) => text.replace(/，向.{1,2}前行$/, "")),
  );
});

test("sentences of a journey", () => {
  const sound = (soundText: string) => ({ soundText });
  expect([
    journey.appendArrivalDetail(sound("前方三百米到达目的地"), "万象天地"),
    journey.appendArrivalDetail(sound("到达目的地"), ""),
    journey.appendArrivalDetail({}, "万象天地"),
    journey.navigationStartText("东北", 1200, 900),
    journey.navigationStartText("", 800, 45),
    journey.rerouteText("右后方"),
    journey.rerouteText(undefined),
    journey.deviationText(11.5),
    journey.headingDeviationText(-90),
    journey.deviationText(0),
    journey.ahead300mText("深大"),
    journey.approachingStationText(undefined),
    journey.arrivedGetOffText("深大"),
    journey.transferInStationText("开往机场方向", "1号线"),
    journey.obstacleAheadText(),
  ]).toEqual([
    "前方300米到达目的地，万象天地",
    "到达目的地",
    "",
    "开始导航，全程1.2公里，预计15分钟，向东北出发，请转动手机指向正确方向",
    "开始导航，全程800米，预计45秒，请转动手机指向正确方向",
    "已为您重新规划路线，向右后方出发",
    "已为您重新规划路线",
    "偏左12度",
    "方向偏右90度",
    "偏右0度",
    "前方300米是深大",
    "即将到达",
    "深大到了，请下车",
    "请站内换乘1号线，开往机场方向",
    "前方有障碍物，建议向右绕行",
  ]);
});

test.each([
  ["前方三百米右转", "前方300米右转"],
  ["前方一点五公里到达目的地", "前方1.5公里到达目的地"],
  ["一千零五米", "1005米"],
  ["两千米", "2000米"],
  ["十万米", "100000米"],
  ["三万两千零五十米", "32050米"],
  ["零点五公里", "零点五公里"],
  ["前方1.2千米", "前方1.2千米"],
  ["再走几百米", "再走几百米"],
  ["直行,,左转,到达", "直行，左转，到达"],
])("%s is spoken as %s", (text, spoken) => expect(normalizeSpokenNumbers(text)).toBe(spoken));

test("distances, durations and directions, each in its place", () => {
  expect([999, 1000, 1550].map(measures.formatRouteDistance)).toEqual(["999米", "1.0公里", "1.6公里"]);
  expect([800, 2000, 1234, 1205, NaN].map(measures.formatDistance)).toEqual([
    "800米",
    "2公里",
    "1.23公里",
    "1.21公里",
    "0米",
  ]);
  expect([59, 61, 3541, 3661].map(measures.formatDurationText)).toEqual(["1分钟", "2分钟", "1小时", "1小时2分钟"]);
  expect([59, 150, 3659, 5430].map(measures.formatGuidanceDuration)).toEqual(["59秒", "2分钟", "1小时", "1小时30分钟"]);
  expect([0, 23, -68, 113, -158].map(measures.directionPhrase)).toEqual([
    "正前方",
    "右前方",
    "左方",
    "右后方",
    "正后方",
  ]);
  expect([337.5, 22.5, 90, 359, 270].map(measures.placeDirection)).toEqual(["前方", "右前方", "右侧", "前方", "左侧"]);
});

test("no sentence about any piece of a way holds a number that is none", () => {
  for (const subLink of analyzeLinks(goldenWay).subLinks) {
    for (const describe of Object.values(way)) {
      const text = describe({ subLink, linkTurn: subLink.boundary, cat: subLink.category });
      expect(text).not.toMatch(/NaN|undefined|null/);
    }
  }
});
