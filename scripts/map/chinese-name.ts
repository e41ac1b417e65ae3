import type { Tags } from "./osm-extract.ts";

/** The Chinese name, or nothing: a voice can't read the others. */
export function nameOf(tags: Tags): string {
  const name = [tags["name:zh"], tags["name"], tags["name:zh-Hans"]].find(
    (text) => text && /\p{Script=Han}/u.test(text),
  );
  return name?.replace(/\s*[（(][^）)]*[A-Za-z]{3}[^）)]*[）)]/u, "").trim() ?? "";
}
