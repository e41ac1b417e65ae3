import { expect, test } from "vitest";
import { boxOverlap, matchBlocks, textSimilarity } from "./progressive-text-block-matcher.ts";
import { blocksOf, pageOf } from "./test-blocks.ts";

test.each([
  ["punctuation and blanks don't count", "停水，通知 (1)。", "停水通知1", 1],
  ["single characters differ wholly", "男", "女", 0],
  ["short Latin texts differ wholly", "ab", "ab3", 0],
  ["one wrong character in a long line", "因供水管道检修本小区将于", "因供水管道检修木小区将于", 11 / 12],
  ["too many wrong ones", "因供水管道检修", "请提前储备用水", 0],
  ["nothing and something", "。", "水", 0],
])("texts: %s", (_, first, second, similarity) => {
  expect(textSimilarity(first, second)).toBeCloseTo(similarity, 10);
});

const [first, second, third, fourth, fifth] = [
  "停水通知",
  "尊敬的各位住户",
  "因供水管道检修",
  "请提前储备用水",
  "敬请谅解",
];

test.each([
  ["the same page", pageOf(first!, second!, third!), pageOf(first!, second!, third!), "identical", 1],
  ["two empty pages", [], [], "disjoint", 1],
  ["another page", pageOf(first!, second!), pageOf("", "", "图书馆借书证").slice(2), "disjoint", 0],
  ["another page with its lines in the same places", pageOf(first!), pageOf("图书馆借书证"), "identical", 0.467],
  ["more has come into view", pageOf(first!, second!), pageOf(first!, second!, third!, fourth!), "bContainsA", 0.462],
  ["less is in view", pageOf(first!, second!, third!), pageOf(first!), "aContainsB", 0.222],
  ["moved on", pageOf(first!, second!, third!), pageOf(second!, third!, fifth!), "intersect", 0.514],
] as const)("pages: %s", (_, base, current, relation, score) => {
  const match = matchBlocks(base, current);
  expect(match.relation).toBe(relation);
  expect(match.score).toBeCloseTo(score, 2);
});

test("each block has one partner, the best one, and boxes side by side share nothing", () => {
  const [left, right] = blocksOf([
    ["出口", 0.1, 0.1, 0.2, 0.1],
    ["出口", 0.5, 0.1, 0.2, 0.1],
  ]);
  expect(boxOverlap(left!, right!)).toBe(0);
  expect(boxOverlap(left!, left!)).toBeCloseTo(1);
  const { result } = matchBlocks([left!, right!], [right!]);
  expect(result.matches).toMatchObject([{ base: right, current: right }]);
  expect(result.unmatchedBase).toEqual([left]);
});
