import { Converter } from "opencc-js/t2cn";
import type { Tags } from "./osm-extract.ts";

const simplified = Converter({ from: "t", to: "cn" });

/** As people here type it and a voice reads it: simplified characters, and "1" for "①". */
export const plainText = (text: string): string =>
  simplified(text).replace(/[①-⑳]/g, (sign) => String(sign.charCodeAt(0) - "①".charCodeAt(0) + 1));

/** The Chinese name, or nothing: a voice can't read the others. */
export function nameOf(tags: Tags): string {
  const name = [tags["name:zh-Hans"], tags["name:zh"], tags["name"]].find(
    (text) => text && /\p{Script=Han}/u.test(text),
  );
  return plainText(name?.replace(/\s*[（(][^）)]*[A-Za-z]{3}[^）)]*[）)]/u, "").trim() ?? "");
}
