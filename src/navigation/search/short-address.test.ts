import { expect, test } from "vitest";
import { shortAddress } from "./short-address.ts";

test.each([
  ["海东省望澜市溪桥区中山路12号", undefined, "望澜市", "溪桥区中山路12号"],
  ["海东省望澜市溪桥区中山路12号", undefined, "临川市", "望澜市溪桥区中山路12号"],
  ["溪桥区中山路12号", "望澜市", "望澜", "溪桥区中山路12号"],
  ["中山路12号", "望澜市", undefined, "中山路12号"],
  ["望澜市", "望澜市", "望澜市", "望澜市"],
  ["", undefined, "望澜市", ""],
])("%s (%s) for somebody in %s", (address, placeCity, userCity, short) => {
  expect(shortAddress(address, placeCity, userCity)).toBe(short);
});
