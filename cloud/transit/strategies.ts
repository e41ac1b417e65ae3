import type { Plan } from "./plan.ts";
import { isUnderground } from "./town-lines.ts";

type Strategy = {
  /** What a second and a metre on foot weigh where one could board or leave the same line at several stops. */
  readonly seconds: number;
  readonly metres: number;
  /** The smaller, the earlier in the list; a later number counts where those before it are equal. */
  readonly measure: (plan: Plan) => readonly number[];
};

const changes = ({ rides }: Plan) => rides.length - 1;
/** A metre on foot, and a change, in seconds that somebody would ride longer to be spared it. */
const dislike = { metre: 0.5, change: 300 };

/** By the number that stands for it in a request. */
export const strategies = {
  /** Recommended: quick, without much walking or changing. */
  0: {
    seconds: 1,
    metres: dislike.metre,
    measure: (plan) => [plan.duration + plan.walking * dislike.metre + changes(plan) * dislike.change],
  },
  /** Fewest changes. */
  2: { seconds: 1, metres: 0, measure: (plan) => [changes(plan), plan.duration] },
  /** Least walking. */
  3: { seconds: 0.001, metres: 1, measure: (plan) => [plan.walking, plan.duration] },
  /** The metro first: as few buses as can be, then quick; without any metro last. */
  7: {
    seconds: 1,
    metres: 0,
    measure: (plan) => {
      const buses = plan.rides.filter(({ line }) => !isUnderground(line)).length;
      return [buses === plan.rides.length ? 1 : 0, buses, plan.duration];
    },
  },
  /** Quickest. */
  8: { seconds: 1, metres: 0, measure: (plan) => [plan.duration] },
} satisfies Record<number, Strategy>;
export type StrategyNumber = keyof typeof strategies;

export function inOrder(plans: readonly Plan[], { measure }: Strategy): Plan[] {
  const measured = plans.map((plan) => ({ plan, numbers: measure(plan) }));
  measured.sort((a, b) => {
    const differing = a.numbers.findIndex((number, i) => number !== b.numbers[i]);
    return differing < 0 ? 0 : a.numbers[differing]! - b.numbers[differing]!;
  });
  return measured.map(({ plan }) => plan);
}
