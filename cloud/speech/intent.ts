import { askOnTheSpot, asksToCross } from "../words/crossing.ts";

type Arguments = Record<string, string>;

export type Intent =
  | { readonly type: "function_call"; readonly function_call: { readonly name: string; readonly arguments: Arguments } }
  | { readonly type: "reply"; readonly content: string };

export const call = (name: string, args: Arguments = {}): Intent => ({
  type: "function_call",
  function_call: { name, arguments: args },
});

export const notUnderstood: Intent = { type: "reply", content: '没有听懂，请说"去"和地点的名字' };

const journeyTypes: readonly [words: RegExp, type: string][] = [
  [/走路|走着|步行(?!街)/, "walking"],
  [/(?:坐|乘坐?|搭乘?)(?:[\d一二三四五六七八九十百]+[路号]线?)?(?:公交车?|地铁|公共汽车|巴士)(?!站)/, "transit"],
  [/开车|驾车|打车/, "driving"],
];

/** What people say they want, and where that is to be had. */
const wants: readonly [want: RegExp, place: string][] = [
  [/^买(?:点|些|盒|瓶)?(?:.{0,4}药|创可贴|口罩)$|^(?:抓|开|拿)药$/, "药店"],
  [/^买(?:点|些)?(?:菜|水果|肉|鱼)$/, "菜市场"],
  [/^买(?:点|些|瓶|包)?(?:东西|水|饮料|牛奶|零食|日用品|纸巾|盐|米|油)$/, "超市"],
  [/^(?:上|去)?(?:个|一下|趟)?(?:厕所|洗手间|卫生间|茅房)$|^方便一下$/, "厕所"],
  [/^(?:吃(?:点|个)?(?:饭|东西|早饭|午饭|晚饭|早餐|午餐|晚餐)|我?饿了?)$/, "餐厅"],
  [/^(?:喝(?:杯|点)?咖啡)$/, "咖啡"],
  [/^(?:取|存|换)(?:点|些)?(?:钱|款)$/, "银行"],
  [/^(?:看(?:个)?(?:病|医生)|挂号|去?急诊)$/, "医院"],
  [/^(?:坐|乘|搭)(?:个)?(?:地铁)$/, "地铁站"],
  [/^(?:坐|乘|搭|等)(?:个)?(?:公交车?|公共汽车)$/, "公交站"],
  [/^(?:理发|剪(?:头发|个头))$/, "理发店"],
  [/^(?:寄|取|拿)(?:个)?快递$/, "快递"],
  [/^(?:住宿|住(?:一晚|店)|开房)$/, "酒店"],
];

const here = /^(?:我?(?:这里|这儿)|我的位置|当前位置|我家这里)$/;

/** What is no name of a place: "去年", "到了吗", "去过". */
const noPlace = /^(?:[哪年世过了]|站了|什么|多|底|时候?|不|吗)/;

const howTo = /(?:怎么[走去]|怎么过去|咋走|该怎么走|往哪走)$/;
const howFar =
  /(?:离(?:这里|这儿|我))?(?:大概|大约)?还?(?:[要得]|需要)?[走花]?(?:多久|多长时间|多少时间|几分钟|有?多远|远不远|远)$/;

const toPlace =
  /^(?:(?:开始)?导航(?:去|到|回)?|[带送领陪]我?[去到回]|怎么[去到回]|[去到离]|回(?=.*家$|学校|公司|单位|宿舍|酒店))(?:一下)?(?<destination>.+)$/;

function routeIn(sentence: string): Intent | undefined {
  const [words, journeyType] = journeyTypes.find(([pattern]) => pattern.test(sentence)) ?? [];
  const wish = words ? sentence.replace(words, "") : sentence;
  const route = wish.replace(howTo, "").replace(howFar, "");
  const fromTo = /^(?:怎么)?从(?<origin>.+?)(?:出发)?(?:怎么)?[去到](?<destination>.+)$/.exec(route);
  // "人民广场怎么走", "人民广场离这里多远", but not "煮鸡蛋要多久".
  const isPlace = howTo.test(wish) || /离(?:这里|这儿|我).*远$/.test(wish);
  const to = toPlace.exec(route)?.groups ?? (isPlace ? { destination: route } : {});
  const { origin, destination = "" } = fromTo?.groups ?? to;
  if (!destination || noPlace.test(destination)) return undefined;
  return call("calculate_routes", {
    destination: destination.replace(/(?<=.)那[里儿边]$|(?<=..)(?:看病|买药|买菜|买东西|吃饭|坐车)$/, ""),
    ...(journeyType && { journey_type: journeyType }),
    ...(origin && !here.test(origin) && { origin }),
  });
}

const near = "(?:离(?:我|这里|这儿|这)最近|(?:马路|街)?(?:对面|对过)|最近|附近|周边|周围|旁边|这边|这附近)";
const search = "(?:找一下|找找|找一?[个家]|找|查一下|查查|搜一下|搜索|看看|告诉我)";
const whether = "(?:有没有|哪里有|哪儿有|哪有|都有|有)";

function nearbyIn(sentence: string): Intent | undefined {
  const query =
    new RegExp(
      `^(?:${search}|(?:带|领|送)我?(?:去|到)|去|到)?${near}的?${whether}?(?:什么|一?[家个]的?)?(?<query>.+)$`,
    ).exec(sentence) ??
    new RegExp(`^(?:找一下|找找|找一?[个家]|查一下|搜一下|搜索|哪里有|哪儿有|哪有)(?<query>.+)$`).exec(sentence) ??
    /^(?<query>(?:公共)?(?:厕所|洗手间|卫生间)|药店|超市|医院|银行|地铁站|公交站|车站)(?:在哪里?|在哪儿|在什么地方)$/.exec(
      sentence,
    );
  const found = query?.groups?.["query"]?.replace(/(?:在哪里?|在哪儿|在什么地方|怎么走|怎么去|有吗|有没有)$/, "");
  return found && !/^(?:什么|啥)/.test(found) ? call("search_nearby", { query: found }) : undefined;
}

const endMarks = " 。，！？.,!?";

/** A pattern for marks at the end would try again from each mark in the middle. */
function withoutEndMarks(text: string): string {
  let end = text.length;
  while (end > 0 && endMarks.includes(text[end - 1]!)) end--;
  return text.slice(0, end);
}

const politeEnd =
  /(?:谢谢(?:你|您|啦|了)?|多谢|拜托(?:了|你了)?|麻烦(?:你|您)?了?|好吗|好不好|行吗|可以吗|行不行|(?<![网酒水书氧茶啡])吧|[吗呢呀啊嘛哦啦])$/;
/** "得月楼" and "快客" are names: short words count only before what somebody does. */
const politeStart =
  /^(?:[嗯呃额啊哦噢喂诶哎唉]+|那个|就是|你好|您好|请问?|麻烦(?:你|您)?|劳驾|帮我|帮忙|给我|我(?:想要?|要|得|需要|打算|准备|现在)|(?:那|我们|咱们?|想要?|要|现在|快|能不能|可不可以|可以|能)(?=[去到回找买带送坐乘看上吃喝取存寄拿导我帮给在走离从开打怎附最有])|[，,、。\s])/;

/** What is left when nothing polite stands around it any more. */
function wishIn(text: string): string {
  let wish = text.trim();
  for (let before = ""; before !== wish;) {
    before = wish;
    const shorter = withoutEndMarks(wish).replace(politeEnd, "").replace(politeStart, "");
    if (shorter) wish = shorter;
  }
  return wish;
}

/** Over the street, and no further. */
const across = /^(?:马路|街|路|对面|对过|那边|过去|斑马线|红绿灯|路口)/;

/** "竹里站(地铁站)" is called "竹里站". */
const isCalled = (place: string | undefined, said: string) =>
  place !== undefined && (place === said || place.replace(/[(（][^()（）]*[)）]$/, "") === said);

/**
 * Understands plain requests for a route, a place nearby or the own position, and the bare name of a place, which is how one
 * answers "where to?". `placeFor` tells the name of the place that fits a text best: it finds one for "去竹里站", too.
 */
export function understand(text: string, placeFor: (text: string) => string | undefined = () => undefined): Intent {
  const sentence = wishIn(text);
  const said = [withoutEndMarks(text.trim()), sentence];
  // "到家小馆" is a name, and no wish to go anywhere.
  const name = said.find((words) => isCalled(placeFor(words), words));
  if (name !== undefined) return call("search_nearby", { query: name });
  if (/^我?(?:现在)?在(?:哪|什么)|^(?:这|这里|这儿)是(?:哪|什么地方)|迷路|(?:我|现在|当前)的?位置$/.test(sentence)) {
    return call("get_current_location");
  }
  const [, wanted] = wants.find(([want]) => want.test(sentence)) ?? [];
  if (wanted) return call("search_nearby", { query: wanted });
  const known = nearbyIn(sentence) ?? routeIn(sentence);
  const goal = known?.type === "function_call" ? known.function_call.arguments["destination"] : undefined;
  if (asksToCross(text) && (!known || (goal && across.test(goal)))) return { type: "reply", content: askOnTheSpot };
  if (known) return known;
  const query = said.find((words) => placeFor(words) !== undefined);
  return query === undefined ? notUnderstood : call("search_nearby", { query });
}
