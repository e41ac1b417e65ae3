import type { NavigationConfig } from "../../../core/configuration/navigation-config.ts";

/** The map SDK's codes, and what the user calls them. */
export const poiCategories = [
  { codes: "010000|020000|030000|040000", label: "汽车服务" },
  { codes: "050000", label: "餐饮服务" },
  { codes: "060000", label: "购物服务" },
  { codes: "070000", label: "生活服务" },
  { codes: "080000", label: "体育休闲服务" },
  { codes: "090000", label: "医疗保健服务" },
  { codes: "100000", label: "住宿服务" },
  { codes: "110000", label: "风景名胜" },
  { codes: "120000", label: "商务住宅" },
  { codes: "130000", label: "政府机构及社会团体" },
  { codes: "140000", label: "科教文化服务" },
  { codes: "150000", label: "交通设施服务" },
  { codes: "160000", label: "金融保险服务" },
  { codes: "170000", label: "公司企业" },
  { codes: "180000", label: "道路附属设施" },
  { codes: "190000", label: "地名地址信息" },
  { codes: "200000", label: "公共设施" },
  { codes: "220000", label: "事件活动" },
  { codes: "970000", label: "室内设施" },
  { codes: "990000", label: "通行设施" },
] as const;

type Choice = Pick<NavigationConfig, "poiTypeFilterMode" | "poiBroadcastTypes">;

const chosenCodes = ({ poiTypeFilterMode, poiBroadcastTypes }: Choice): readonly string[] =>
  poiTypeFilterMode === "all" ? poiCategories.map(({ codes }) => codes) : poiBroadcastTypes;

/** What the map SDK is asked for; nothing when the user wants to hear of no kind of place. */
export const poiTypesQuery = (choice: Choice) => chosenCodes(choice).join("|") || undefined;

export const poiTypePasses = (choice: Choice, type: string) =>
  chosenCodes(choice)
    .flatMap((codes) => codes.split("|"))
    .some((code) => code !== "" && type.startsWith(kindOf(code)));

/** What is chosen once the user has pressed one of the kinds. From "all" on, that one is left out. */
export function togglePoiCategory({ poiTypeFilterMode, poiBroadcastTypes }: Choice, codes: string): Choice {
  const all = poiCategories.map((category) => category.codes as string);
  const old = poiTypeFilterMode === "all" ? all : poiBroadcastTypes;
  const types = old.includes(codes) ? old.filter((other) => other !== codes) : [...old, codes];
  const hasAll = all.every((one) => types.includes(one)) && types.every((one) => all.includes(one));
  return { poiBroadcastTypes: types, poiTypeFilterMode: hasAll ? "all" : "whitelist" };
}

/** "050000" stands for all that begins with 05, "050100" for all that begins with 0501. */
const kindOf = (code: string) => (code.length < 6 ? code : code.replace(/(00){1,2}$/, ""));
