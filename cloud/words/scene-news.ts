import type { SeenThing } from "../eye/things.ts";
import { describeLooks, describeTexts, describeThings } from "./describe-scene.ts";
import { needsAllText, subjectOf } from "./answer-question.ts";
import { type Reach, type Scene, reachOf } from "./scene.ts";

/** The app takes an answer that begins so for silence. */
const nothingNew = "没有新的内容";

const nearness: Record<Reach, number> = { 远处: 0, "": 1, 近处: 2 };

/** What is there in greater number than before, or has come near. A phone in a hand sways: sides change all the time. */
function newThings(scene: Scene, before: Scene): SeenThing[] {
  return [...new Set(scene.things.map(({ kind }) => kind))].flatMap((kind) => {
    const closest = (one: Scene) =>
      one.things
        .filter((thing) => thing.kind === kind)
        .map((thing) => ({ thing, near: nearness[reachOf(thing, one)] }))
        .toSorted((a, b) => b.near - a.near);
    const now = closest(scene);
    const earlier = closest(before);
    const hasComeNear = now[0]!.near === 2 && (earlier[0]?.near ?? 0) < 2;
    // What was half recognised before isn't new.
    const known = earlier.length + (before.maybeMore.includes(kind) ? 1 : 0);
    const isNewKind = known === 0;
    if (isNewKind) return now.map(({ thing }) => thing);
    if (hasComeNear && earlier.length > 0) return [now[0]!.thing];
    return now.slice(known).map(({ thing }) => thing);
  });
}

const signs = (text: string) => new Set(text.replace(/[\s\p{P}]/gu, ""));

/** The same text is read a little differently each time. */
function isKnownText(text: string, before: Scene): boolean {
  const wanted = signs(text);
  return before.texts.some((one) => {
    const known = signs(one.text);
    return [...wanted].filter((sign) => known.has(sign)).length >= wanted.size * 0.7;
  });
}

/** What came into view since the last picture, as far as the question is about things. */
export function describeNewThings(question: string, scene: Scene, before: Scene | undefined): string {
  if (needsAllText(question)) return "";
  const subject = subjectOf(question);
  const things = (before ? newThings(scene, before) : scene.things).filter(
    ({ kind }) => !subject || subject.kinds.includes(kind),
  );
  return describeThings({ ...scene, things });
}

/** Whoever asks for a thing wants no signs read. */
export function describeNewTexts(question: string, scene: Scene, before: Scene | undefined): string {
  if (!needsAllText(question) && subjectOf(question)) return "";
  if (!before) return describeTexts(scene);
  return describeTexts({ ...scene, texts: scene.texts.filter(({ text }) => !isKnownText(text, before)), unread: 0 });
}

/** For when there is nothing else to tell. */
export function describeLight(scene: Scene, before: Scene | undefined): string {
  return scene.light === "dark" && before?.light !== "dark" ? describeLooks(scene) : `${nothingNew}。`;
}
