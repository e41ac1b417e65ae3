/** A number as a real: "1.0", "0.7". */
export function printedReal(value: number | undefined) {
  return value === undefined ? "null" : Number.isInteger(value) ? value.toFixed(1) : String(value);
}

/** Any other value as records and log lines show it: absent as "null", lists as "[a, b]", maps as "{a: 1}". */
export function printed(value: unknown): string {
  if (value === undefined || value === null) return "null";
  if (Array.isArray(value)) return `[${value.map(printed).join(", ")}]`;
  if (value instanceof Set) return `{${[...value].map(printed).join(", ")}}`;
  if (value instanceof Map) return printedMap([...value]);
  if (value instanceof Date || value instanceof Error) return String(value);
  if (typeof value === "object" && Object.getPrototypeOf(value) === Object.prototype) {
    return printedMap(Object.entries(value));
  }
  return String(value as string);
}

function printedMap(entries: [unknown, unknown][]) {
  return `{${entries.map(([key, value]) => `${printed(key)}: ${printed(value)}`).join(", ")}}`;
}
