/** Stands in a text where print can't be seen, as under a lamp's reflection. */
export const unreadable = "\uFFFD";

/** A line of which the rest is hidden. */
export const withGaps = (text: string, before = false, after = false) =>
  text && `${before ? unreadable : ""}${text}${after ? unreadable : ""}`;

const number = String.raw`\d[\d.:/-]*`;
const blank = String.raw`[，、,\s]`;
/** Half a letter is often taken for one. */
const odd = String.raw`[^\p{L}\p{N}\s，。、；：！？“”\uFFFD]`;
/** With the rest of a number on either side: of 18 may be left what looks like 3. */
const gaps = new RegExp(
  `(?:${number}${odd}{0,2}|${blank}+|${odd}+)?\uFFFD(?:${blank}*\uFFFD)*(?:${odd}{0,2}${number}|${blank}+|${odd}+)?`,
  "gu",
);

/** As it is heard and shown: what stands on both sides is never joined over the gap. */
export function tellGaps(text: string) {
  return text.replace(gaps, (gap, at: number) => {
    const comma = (beside = "。") => (/\p{P}/u.test(beside) ? "" : "，");
    return `${comma(text[at - 1])}看不清${comma(text[at + gap.length])}`;
  });
}
