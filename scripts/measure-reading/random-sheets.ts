// Sheets full of numbers that matter: each seed has others, and another wear and light.
import { photographWornSheet } from "../../src/vision/text/test-worn-sheets.ts";
import { pick, randomFrom, type Random } from "../../src/vision/traffic-lights/finder/test-pen.ts";

type Cell = readonly [text: string, x: number];
type Row = readonly Cell[];

const whole = (random: Random, least: number, most: number) => Math.floor(random(least, most + 1));
const two = (value: number) => String(value).padStart(2, "0");
const line = (text: string): Row => [[text, 0]];

const goods = [
  "西红柿",
  "全麦面包",
  "牛奶",
  "鸡蛋",
  "洗衣液",
  "大米",
  "苹果",
  "酱油",
  "卫生纸",
  "豆腐",
  "黄瓜",
  "酸奶",
];
const drugs = ["阿莫西林胶囊", "布洛芬片", "氯雷他定片", "二甲双胍片", "阿司匹林肠溶片", "奥美拉唑胶囊"];
const places = ["人民广场", "火车站", "市民中心", "图书馆", "中医院", "体育场", "菜场路"];

const sheets: readonly ((random: Random) => Row[])[] = [
  (random) => [
    line("阳光超市购物小票"),
    ...Array.from({ length: whole(random, 5, 9) }, (): Row => {
      const price = (whole(random, 100, 9999) / 100).toFixed(2);
      return [
        [pick(random, goods), 0],
        [`×${whole(random, 1, 9)}`, 430],
        [price, 640],
      ];
    }),
    [
      ["合计", 0],
      [(whole(random, 1000, 99999) / 100).toFixed(2), 640],
    ],
    line(`电话：0512-${whole(random, 10_000_000, 99_999_999)}`),
  ],
  (random) => [
    line(pick(random, drugs)),
    line(`规格：${pick(random, ["0.25", "0.5", "0.1", "10", "25", "75"])}${pick(random, ["克", "毫克"])}`),
    line(`成人一次${whole(random, 1, 4)}片，一日${whole(random, 1, 4)}次，饭后服用。`),
    line(`儿童每千克体重${whole(random, 5, 40)}毫克，每${whole(random, 4, 12)}小时一次。`),
    line(`一日不超过${whole(random, 2, 12)}片，连用不超过${whole(random, 3, 14)}天。`),
    line(`生产日期：20${whole(random, 25, 27)}年${two(whole(random, 1, 12))}月${two(whole(random, 1, 28))}日`),
    line(`有效期至20${whole(random, 28, 31)}年${two(whole(random, 1, 12))}月`),
    line(`批号：${whole(random, 100_000, 999_999)}`),
  ],
  (random) => [
    line(`${whole(random, 1, 399)}路公交车时刻表`),
    ...Array.from({ length: whole(random, 5, 8) }, (): Row => {
      const time = () => `${two(whole(random, 5, 23))}:${two(whole(random, 0, 59))}`;
      return [
        [pick(random, places), 0],
        [time(), 330],
        [time(), 580],
      ];
    }),
    line(`票价${whole(random, 1, 6)}元，老人免费。`),
  ],
  (random) => [
    line("停水通知"),
    line(
      `${whole(random, 1, 12)}月${whole(random, 1, 28)}日上午${whole(random, 7, 11)}点到下午${whole(random, 1, 6)}点，`,
    ),
    line(`本小区${whole(random, 1, 30)}号楼到${whole(random, 31, 60)}号楼停水。`),
    line(`请到${whole(random, 1, 9)}号门旁取水，每户${whole(random, 2, 20)}升。`),
    line(`联系电话：${pick(random, ["138", "159", "186"])}${whole(random, 10_000_000, 99_999_999)}`),
  ],
];

export const numbersIn = (text: string) => text.replaceAll("：", ":").match(/\d+(?:[.:-]\d+)*/g) ?? [];

export function photographSheet(seed: number) {
  const random = randomFrom(seed);
  const rows = pick(random, sheets)(random);
  const size = random(30, 46);
  const pitch = size * random(1.7, 2.4);
  const weight = pick(random, ["", "", "bold "]);
  const wear = {
    bend: random(0, 1) < 0.4 ? random(0.01, 0.05) : 0,
    crumple: random(0, 1) < 0.4 ? random(0.003, 0.012) : 0,
    light: random(0.45, 1),
    noise: random(2, 18),
    seed,
    ...(random(0, 1) < 0.3 && {
      glare: [{ x: random(0.2, 0.8), y: random(0.2, 0.8), width: random(0.1, 0.3), height: random(0.05, 0.12) }],
    }),
  };
  const picture = photographWornSheet((pencil) => {
    pencil.fillStyle = "#fbfaf6";
    pencil.fillRect(0, 0, 1080, 1920);
    pencil.fillStyle = "#161616";
    pencil.font = `${weight}${size}px "Noto Sans CJK SC", sans-serif`;
    rows.forEach((cells, row) => {
      for (const [text, x] of cells) pencil.fillText(text, 110 + x, 300 + row * pitch);
    });
  }, wear);
  return { picture, numbers: rows.flatMap((cells) => cells.flatMap(([text]) => numbersIn(text))) };
}
