import { fixesTo } from "../../../android/test/walk.ts";
import { buildPackage } from "../../android/build-package.mjs";
import { compileTests, runApp } from "../../android/test-package.mjs";
import { missingTools } from "../../android/tools.mjs";
import type { Measurement } from "../measurement.ts";

type Sentence = { readonly text: string; readonly at: number };

const goal = "鹿鸣溪奶茶";
const pace = 1.5;
/** In seconds from the start: between high houses the satellites are lost. */
const lost = { from: 120, to: 145 };

const fixes = () =>
  fixesTo(goal, pace)
    .split("\n")
    .map((fix, second) => (second >= lost.from && second < lost.to ? `${fix} lost` : fix))
    .join("\n");

async function walk(isInPocket: boolean) {
  const said: Sentence[] = [];
  const lines: string[] = [];
  const code = await runApp("PocketWalk", { fixes: fixes(), goal, isInPocket }, (line) => {
    lines.push(line);
    const [, at, text] = /^said (\d+) (.*)$/.exec(line) ?? [];
    if (text) said.push({ text, at: Number(at) });
  });
  if (code !== 0) throw new Error(lines.join("\n"));
  // What follows tells the goal's side by the compass, which rests in a pocket.
  return said.slice(0, said.findIndex(({ text }) => text.startsWith("您已到达目的地")) + 1);
}

/** In metres: a step more or less may have been taken when a sentence begins. */
const step = 2;
const withoutMetres = ({ text }: Sentence) => text.replace(/\d+米/g, "…米");
const metresIn = ({ text }: Sentence) => text.match(/\d+(?=米)/g)?.map(Number) ?? [];

const saysTheSame = (one: Sentence, other: Sentence) =>
  withoutMetres(one) === withoutMetres(other) &&
  metresIn(one).every((metres, index) => Math.abs(metres - metresIn(other)[index]!) <= step);
/** In milliseconds: what comes later than this is another sentence. */
const together = 15_000;

/** Pairs what was heard on both walks; what only one of them heard stays alone. */
function compare(inFront: readonly Sentence[], inPocket: readonly Sentence[]) {
  const alone = [...inPocket];
  const delays: number[] = [];
  const missing = inFront.filter((sentence) => {
    const same = (other: Sentence) => saysTheSame(sentence, other) && Math.abs(other.at - sentence.at) < together;
    const found = alone.findIndex(same);
    if (found >= 0) delays.push(alone.splice(found, 1)[0]!.at - sentence.at);
    return found < 0;
  });
  return { delays, missing, added: alone };
}

const show = (where: string, sentences: readonly Sentence[]) => {
  for (const { at, text } of sentences) console.log(`${where} ${(at / 1000).toFixed(1).padStart(6)} s  ${text}`);
};

/** The same five minutes' walk in the Android app twice at once: with the page in front, and in a pocket behind another tab. */
const pocket: Measurement = async () => {
  if (missingTools().length > 0) {
    console.log("pocket: left out, for it needs the Android tools, which `npm run android` brings.");
    return [];
  }
  buildPackage();
  compileTests();
  const [inFront, inPocket] = await Promise.all([walk(false), walk(true)]);
  const { delays, missing, added } = compare(inFront, inPocket);
  show("only in front: ", missing);
  show("only in pocket:", added);
  return [
    ["sentences on a walk of five minutes", inFront.length, ""],
    ["of them missing in a pocket, or heard there alone", missing.length + added.length, ""],
    ["the latest comes so much later in a pocket", Math.max(...delays), "ms"],
  ];
};
export default pocket;
