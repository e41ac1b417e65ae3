import { translateKey, type TextKey } from "../../../core/language/translations.ts";

export type Option<T extends string> = { readonly value: T; readonly title: string };

/** Every choice of a table, in its order. */
export function optionsOf<T extends string>(table: Readonly<Record<T, { readonly label: TextKey }>>) {
  return (Object.keys(table) as T[]).map((value): Option<T> => ({ value, title: translateKey(table[value].label) }));
}
