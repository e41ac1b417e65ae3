import { expect, test } from "vitest";
import { analyseCrossingOrder } from "./crossing-order.ts";
import { linkOf, type Metres } from "./test-way.ts";
import { stepOf } from "./test-way.ts";

/** North to the lights, then over the street and to the right, or to the right and over the street. */
const way = (over: Metres, on: Metres, hasTrafficLight = true) => {
  const corner: Metres = [0, 50];
  const before = linkOf([[0, 0], corner], { hasTrafficLight });
  return [
    stepOf([before], "turnRight"),
    stepOf([linkOf([corner, over], { formWay: 2 }), linkOf([over, on])], "arrive"),
  ];
};

test.each([
  { what: "crossing first", steps: way([1, 62], [40, 62]), order: [[0, true]] },
  { what: "turning first", steps: way([12, 50], [50, 51]), order: [[0, false]] },
  { what: "no lights", steps: way([1, 62], [40, 62], false), order: [] },
])("$what: $order", ({ steps, order }) => expect([...analyseCrossingOrder(steps)]).toEqual(order));
