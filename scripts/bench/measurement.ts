import type { BrowserContextOptions, Page } from "playwright";

export type Figure = readonly [what: string, value: number, unit: string];

/** What a measurement works with. Everything it opens is closed when it is over. */
export interface Bench {
  /** A page of a new browser: nothing is in its cache. */
  readonly openPage: (options?: BrowserContextOptions) => Promise<Page>;
  /** The app on a simulated phone whose user is signed in, with the camera's button before them. */
  readonly openApp: () => Promise<Page>;
  /** An empty page of Vite's development server, for measurements that import single modules. */
  readonly openModulePage: () => Promise<Page>;
}

/** Each file in `measurements/` exports one by default; its name is what `npm run bench -- NAME` runs. */
export type Measurement = (bench: Bench) => Promise<readonly Figure[]>;

export function median(values: readonly number[]) {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** What others do on the machine only adds to a time. */
export const least = (values: readonly number[]) => Math.min(...values);

export async function repeat<T>(times: number, measure: () => Promise<T>): Promise<T[]> {
  const results: T[] = [];
  for (let time = 0; time < times; time++) results.push(await measure());
  return results;
}
