type Arguments = Record<string, string>;

export type Intent =
  | { readonly type: "function_call"; readonly function_call: { readonly name: string; readonly arguments: Arguments } }
  | { readonly type: "reply"; readonly content: string };

const call = (name: string, args: Arguments = {}): Intent => ({
  type: "function_call",
  function_call: { name, arguments: args },
});

const journeyTypes: readonly [words: RegExp, type: string][] = [
  [/走路|走着|步行(?!街)/, "walking"],
  [/(?:坐|乘坐?|搭乘?)(?:公交车?|地铁|公共汽车|巴士)/, "transit"],
  [/开车|驾车/, "driving"],
];

const here = /^(?:我?(?:这里|这儿)|我的位置|当前位置|我家这里)$/;

function routeIn(sentence: string): Intent | undefined {
  const [words, journeyType] = journeyTypes.find(([pattern]) => pattern.test(sentence)) ?? [];
  const route = words ? sentence.replace(words, "") : sentence;
  const fromTo = /^(?:怎么)?从(?<origin>.+?)(?:出发)?(?:怎么)?(?:去|到)(?<destination>.+?)(?:怎么[走去])?$/.exec(route);
  const to =
    /^(?:(?:开始)?导航(?:去|到)?|带我(?:去|到)|怎么(?:去|到)|去|到)(?![哪年世过])(?<destination>.+?)(?:怎么[走去])?$/.exec(
      route,
    ) ?? /^(?<destination>.+?)怎么[走去]$/.exec(route);
  const { origin, destination } = fromTo?.groups ?? to?.groups ?? {};
  if (!destination) return undefined;
  return call("calculate_routes", {
    destination,
    ...(journeyType && { journey_type: journeyType }),
    ...(origin && !here.test(origin) && { origin }),
  });
}

function nearbyIn(sentence: string): Intent | undefined {
  const query =
    /^(?:找一下|找找|查一下|搜一下|搜索|找)?(?:附近|周边|周围)(?:的|有没有|哪里有|哪有|有)?(?<query>.+)$/.exec(
      sentence,
    ) ?? /^(?:找一下|找找|查一下|搜一下|搜索)(?<query>.+)$/.exec(sentence);
  return query?.groups?.query ? call("search_nearby", { query: query.groups.query }) : undefined;
}

const endMarks = " 。，！？.,!?";

/** A pattern for marks at the end would try again from each mark in the middle. */
function withoutEndMarks(text: string): string {
  let end = text.length;
  while (end > 0 && endMarks.includes(text[end - 1]!)) end--;
  return text.slice(0, end);
}

/**
 * Understands plain requests for a route, a place nearby or the own position, and the bare name of a place, which is how one
 * answers "where to?". Says so about the rest.
 */
export function understand(text: string, isPlace: (name: string) => boolean = () => false): Intent {
  const sentence = withoutEndMarks(text.trim())
    .replace(/[吗吧呢呀啊]$/, "")
    .replace(/^(?:你好|请问?|麻烦|帮我|我想要?|我要|我们|现在|[，,\s])+/, "");
  if (/^我?(?:现在)?在(?:哪|什么地方|什么位置)/.test(sentence)) return call("get_current_location");
  return (
    nearbyIn(sentence) ??
    routeIn(sentence) ??
    (isPlace(sentence) ? call("search_nearby", { query: sentence }) : undefined) ?? {
      type: "reply",
      content: `本地测试服务听不懂：${sentence}。您可以说，去人民广场，附近的药店，或者我在哪里。`,
    }
  );
}
