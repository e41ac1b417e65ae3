import { print } from "../print.ts";
import { printed } from "../printed-form.ts";

export type JsonMap = Readonly<Record<string, unknown>>;

/** The JSON object of a record, or nothing when the value is something else. */
export function jsonMap(value: unknown): JsonMap | undefined {
  return value && typeof value === "object" && !Array.isArray(value) ? (value as JsonMap) : undefined;
}

function read<T>(kind: string, json: JsonMap, key: string, fallback: T, take: (value: unknown) => T | undefined): T {
  try {
    const value = json[key];
    return value === undefined || value === null ? fallback : (take(value) ?? fallback);
  } catch (error) {
    print(() => `SafeJsonParser: 解析${kind}字段 ${key} 失败: ${printed(error)}`);
    return fallback;
  }
}

const textIn = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined);

function numberIn(value: unknown) {
  const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : undefined;
}

/** Readers of single fields. A field that can't be read takes its default. */
export const SafeJsonParser = {
  parseString: (json: JsonMap, key: string, fallback: string) => read("字符串", json, key, fallback, textIn),

  parseOptionalString: (json: JsonMap, key: string) => read<string | undefined>("字符串", json, key, undefined, textIn),

  parseBool: (json: JsonMap, key: string, fallback: boolean) =>
    read("布尔", json, key, fallback, (value) => {
      if (typeof value === "boolean") return value;
      return typeof value === "string" ? value.toLowerCase() === "true" : undefined;
    }),

  parseDouble: (json: JsonMap, key: string, fallback: number) => read("数字", json, key, fallback, numberIn),

  parseInt: (json: JsonMap, key: string, fallback: number) =>
    read("整数", json, key, fallback, (value) => {
      const number = numberIn(value);
      // A text must be a whole number by itself; a number loses its fraction.
      if (number === undefined || (typeof value === "string" && !Number.isInteger(number))) return undefined;
      return Math.trunc(number);
    }),

  parseEnum: <T extends string>(json: JsonMap, key: string, members: readonly T[], fallback: T) =>
    read("枚举", json, key, fallback, (value) => members.find((member) => member === value)),

  /** With or without a time zone; without one it is local time. */
  parseDate: (json: JsonMap, key: string, fallback: Date) =>
    read("日期", json, key, fallback, (value) => {
      if (typeof value !== "string") return undefined;
      const date = new Date(value);
      if (Number.isNaN(date.getTime())) throw new RangeError(`Invalid date ${value}`);
      return date;
    }),
};

/** The same frame for every record: bad input, and whatever fails inside, gives the record's defaults. */
export function readRecord<T>(record: string, json: unknown, defaults: T, parse: (map: JsonMap) => T): T {
  const map = jsonMap(json);
  if (!map) {
    print(() => `${record}: 无效的JSON数据，使用默认配置`);
    return defaults;
  }
  try {
    return parse(map);
  } catch (error) {
    print(() => `${record}: 反序列化失败，使用默认配置: ${printed(error)}`);
    return defaults;
  }
}
