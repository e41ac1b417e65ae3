import type * as zh from "../../../assets/translations/zh.json";
import { Listeners } from "../../platform/listeners.ts";
import { printed } from "../printed-form.ts";

/** The keys whose value is of one kind. A key that the table of texts lacks is an error when the app is built. */
type KeyOf<Kind> = { [Key in keyof typeof zh]: (typeof zh)[Key] extends Kind ? Key : never }[keyof typeof zh];
export type TextKey = KeyOf<string>;
export type TextListKey = KeyOf<readonly string[]>;

export type TranslationTable = Readonly<Record<string, unknown>>;

let table: TranslationTable = {};
const changes = new Listeners<void>();

export function setTranslations(next: TranslationTable) {
  table = next;
  changes.tell();
}

/** The texts that hold now, for whoever has to draw others. */
export const currentTranslations = () => table;
export const onTranslationsChange = changes.add;

/** The raw value under a dotted key: a text, or a list. A key that leads nowhere gives the key itself. */
export function lookUpTranslation(
  key: string,
  values: Readonly<Record<string, string>> = {},
): string | readonly unknown[] {
  let value: unknown = table;
  for (const segment of key.split(".")) {
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, segment)) return key;
    value = (value as TranslationTable)[segment];
  }
  if (value === null || value === undefined) return key;
  if (Array.isArray(value)) return value;
  return Object.entries(values).reduce(
    (text, [name, replacement]) => text.replaceAll(`{${name}}`, () => replacement),
    printed(value),
  );
}

/** The text under a key, its "{name}" places filled in. */
export function translateKey(key: TextKey, values?: Readonly<Record<string, string>>): string {
  const value = lookUpTranslation(key, values);
  if (typeof value !== "string") throw new TypeError(`The translation of ${key} is a list`);
  return value;
}

/** One entry of a key that holds a list of texts. */
export function translateListItem(key: TextListKey, index: number): string {
  const value = lookUpTranslation(key);
  return typeof value === "string" ? value : printed(value[index] ?? key);
}
