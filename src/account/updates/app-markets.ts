/** The markets that have the app, whose phones bring them, and their addresses of its page. */
const appMarkets = [
  {
    brands: ["xiaomi", "redmi"],
    name: "小米应用商店",
    package: "com.xiaomi.market",
    uri: "mimarket://details?id=com.kestrova.app",
  },
  {
    brands: ["huawei", "honor"],
    name: "华为应用市场",
    package: "com.huawei.appmarket",
    uri: "appmarket://details?id=com.kestrova.app",
  },
  {
    brands: ["oppo", "oneplus"],
    name: "OPPO应用商店",
    package: "com.oppo.market",
    uri: "oppomarket://details?packagename=com.kestrova.app",
  },
  {
    brands: ["vivo", "iqoo"],
    name: "vivo应用商店",
    package: "com.vivo.appstore",
    uri: "vivomarket://details?id=com.kestrova.app",
  },
];

/** "market" is what they all take. */
export const marketSchemes = ["market", ...appMarkets.map(({ uri }) => uri.replace(/:.*$/, ""))];

/** The phone's own market comes first. */
export function marketsOfBrand(brand: string) {
  const own = appMarkets.find(({ brands }) => brands.some((name) => brand.includes(name)));
  return appMarkets.toSorted((one, other) => Number(other === own) - Number(one === own));
}
