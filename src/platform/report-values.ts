/** What a report of the native side brings. Read by hand where many come a second: a schema would cost ten times as much. */
export type ReportValues = Readonly<Record<string, unknown>>;

export function reportValues(report: unknown): ReportValues {
  if (typeof report === "object" && !Array.isArray(report)) return (report ?? {}) as ReportValues;
  if (report === undefined) return {};
  throw new TypeError("The report holds no values");
}

/** Nothing when it is missing; fails on a value of another kind. */
export function numberIn(values: ReportValues, name: string) {
  const value = values[name] ?? undefined;
  if (value === undefined || Number.isFinite(value)) return value as number | undefined;
  throw new TypeError(`"${name}" is no number`);
}

export function integerIn(values: ReportValues, name: string) {
  const value = numberIn(values, name);
  if (value === undefined || Number.isInteger(value)) return value;
  throw new TypeError(`"${name}" is no whole number`);
}

export function textIn(values: ReportValues, name: string) {
  const value = values[name] ?? undefined;
  if (value === undefined || typeof value === "string") return value;
  throw new TypeError(`"${name}" is no text`);
}
