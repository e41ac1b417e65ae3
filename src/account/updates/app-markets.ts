/** The markets that have the app, and their addresses of its page. */
const appMarkets = {
  xiaomi: {
    name: "小米应用商店",
    package: "com.xiaomi.market",
    uri: "mimarket://details?id=com.kestrova.app",
  },
  huawei: {
    name: "华为应用市场",
    package: "com.huawei.appmarket",
    uri: "appmarket://details?id=com.kestrova.app",
  },
  oppo: {
    name: "OPPO应用商店",
    package: "com.oppo.market",
    uri: "oppomarket://details?packagename=com.kestrova.app",
  },
  vivo: {
    name: "vivo应用商店",
    package: "com.vivo.appstore",
    uri: "vivomarket://details?id=com.kestrova.app",
  },
} as const;
export type AppMarket = keyof typeof appMarkets;

/** "market" is what they all take. */
export const marketSchemes = ["market", ...Object.values(appMarkets).map(({ uri }) => uri.replace(/:.*$/, ""))];

/** The phone's own market comes first. */
const orders: readonly (readonly [brand: string, ...markets: AppMarket[]])[] = [
  ["xiaomi", "xiaomi", "huawei", "oppo", "vivo"],
  ["redmi", "xiaomi", "huawei", "oppo", "vivo"],
  ["huawei", "huawei", "xiaomi", "oppo", "vivo"],
  ["honor", "huawei", "xiaomi", "oppo", "vivo"],
  ["oppo", "oppo", "xiaomi", "huawei", "vivo"],
  ["oneplus", "oppo", "xiaomi", "huawei", "vivo"],
  ["vivo", "vivo", "xiaomi", "huawei", "oppo"],
  ["iqoo", "vivo", "xiaomi", "huawei", "oppo"],
  ["", "xiaomi", "huawei", "oppo", "vivo"],
];

export function marketsOfBrand(brand: string) {
  const [, ...markets] = orders.find(([name]) => brand.includes(name))!;
  return markets.map((market) => appMarkets[market]);
}
