import type { DeviceInformation } from "../../platform/phone/device.ts";

/** Whose phone it is, in small letters. */
export function brandOf({ brand, manufacturer }: Pick<DeviceInformation, "brand" | "manufacturer">) {
  return (brand || manufacturer).toLowerCase();
}

/** By what a phone's brand is known, the first that fits. */
const channels: readonly (readonly [channelId: string, ...words: string[]])[] = [
  ["xiaomi", "xiaomi", "redmi", "mi"],
  ["huawei", "huawei", "honor"],
  ["oppo", "oppo"],
  ["vivo", "vivo", "iqoo"],
  ["oneplus", "oneplus"],
  ["realme", "realme"],
  ["zte", "zte", "中兴"],
  ["nubia", "nubia", "红魔", "redmagic"],
  ["coolpad", "coolpad", "酷派"],
  ["hisense", "hisense", "海信"],
  ["gionee", "gionee", "金立"],
  ["meitu", "meitu", "美图"],
  ["smartisan", "smartisan", "锤子"],
  ["leeco", "leeco", "letv", "乐视"],
  ["360", "360", "qihoo", "奇虎", "qiku"],
  ["blackshark", "blackshark", "黑鲨"],
  ["samsung", "samsung"],
  ["meizu", "meizu"],
  ["lenovo", "lenovo", "moto", "motorola"],
  ["google", "google", "pixel"],
];

/** The market from which this phone's apps come. */
export function channelOfBrand(brand: string) {
  return channels.find(([, ...words]) => words.some((word) => brand.includes(word)))?.[0] ?? "other";
}
