/** What people call a kind of place, by the digits that its type codes begin with. */
const kinds: Readonly<Record<string, string>> = {
  "0101": "加油站",
  "0501": "餐厅 饭店 饭馆 吃饭 中餐厅",
  "0503": "快餐 小吃",
  "0505": "咖啡 咖啡厅 咖啡馆",
  "05": "美食 餐饮",
  "0601": "商场 购物中心 百货",
  "0602": "便利店 小卖部",
  "0604": "超市 超级市场",
  "06": "商店 购物",
  "0704": "邮局 快递",
  "0711": "理发 理发店 美容美发",
  "0901": "医院",
  "0902": "诊所",
  "0906": "药店 药房 药局",
  "1001": "酒店 宾馆 旅馆",
  "1101": "公园",
  "1203": "小区 住宅区",
  "1305": "派出所 警察局 公安局",
  "1412": "学校",
  "1405": "图书馆",
  "1505": "地铁 地铁站",
  "1507": "公交 公交站 公交车站",
  "1509": "停车场",
  "1601": "银行",
  "1603": "自动取款机 取款机 atm",
  "2003": "厕所 洗手间 卫生间 公厕 公共厕所",
};
const codes = new Map(Object.entries(kinds).flatMap(([code, words]) => words.split(" ").map((word) => [word, code])));

/** The code's first digits, if the text names a kind and no particular place: "最近的药店". */
export const kindNamed = (text: string): string | undefined =>
  codes.get(
    text
      .normalize("NFKC")
      .toLowerCase()
      .replace(/^(附近|周边|最近|周围)的?/, ""),
  );

/** Whether a type code is among those asked for: a code that ends in "00" stands for all below it. */
export function isOfTypes(type: string, wanted: readonly string[]): boolean {
  return wanted.length === 0 || wanted.some((code) => type.startsWith(code.replace(/(00){1,2}$/, "")));
}
