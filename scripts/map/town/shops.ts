import { houseNumber, type Street } from "./streets.ts";
import type { Spot, TownExtract } from "./town-extract.ts";

const words =
  "青禾 南栀 云渡 晚棠 松间 白鹭渡 听雨 竹喧 雁南 兰汀 沐野 半夏 石桥头 桂里 荷塘边 远山 小满 知秋 拾光 鹿鸣溪".split(
    " ",
  );
/** Kind of shop, how many there are of it, what it is on the map, when it is open. */
const shops =
  `面馆 8 amenity=restaurant 06:30-21:00, 饺子馆 5 amenity=restaurant 10:00-21:30, 火锅 4 amenity=restaurant 11:00-23:00,
  早餐铺 5 amenity=fast_food 06:00-10:30, 奶茶 5 amenity=cafe 10:00-22:00, 咖啡 4 amenity=cafe 08:00-21:00,
  便利店 9 shop=convenience 24/7, 超市 6 shop=supermarket 08:00-22:00, 水果店 5 shop=greengrocer 08:00-22:00,
  药房 7 amenity=pharmacy 08:30-21:30, 口腔诊所 3 amenity=dentist 09:00-18:00, 盲人按摩 3 shop=massage 10:00-22:00,
  理发店 4 shop=hairdresser 10:00-21:00, 洗衣店 3 shop=laundry 09:00-20:00, 花店 2 shop=florist 09:00-20:00,
  书店 2 shop=books 10:00-21:00, 眼镜店 2 shop=optician 09:30-20:30, 银行 5 amenity=bank 09:00-17:00,
  宾馆 3 tourism=hotel 24/7, 快递站 4 amenity=post_office 09:00-20:00, 维修店 2 shop=electronics 09:00-19:00`
    .split(/,\s+/)
    .map((row) => row.split(" ") as [kind: string, share: string, tag: string, hours: string]);
const bag = shops.flatMap((shop) => Array.from({ length: Number(shop[1]) }, () => shop));

/** Numbers of an area that no telephone network has. */
export const phone = (town: TownExtract): string => `0000-${5_550_000 + Math.floor(town.random() * 9_999)}`;

/** Opens shops, each with a name of its own. */
export class Shops {
  private readonly taken = new Set<string>();

  constructor(private readonly town: TownExtract) {}

  open(at: Spot, on: Street): void {
    const [kind, , tag, hours] = this.town.pick(bag);
    const [key, value] = tag.split("=") as [string, string];
    let name = this.town.pick(words) + kind;
    if (this.taken.has(name)) name += `（${on.name}店）`;
    if (this.taken.has(name)) return;
    this.taken.add(name);
    const address = { "addr:street": on.name, "addr:housenumber": houseNumber(on, at) };
    this.town.node(at, { name, [key]: value, ...address, phone: phone(this.town), opening_hours: hours });
  }
}
