import { z } from "zod";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { settings } from "../../core/settings.ts";
import type { WebPage } from "./web-page-route.ts";

const timeLimit = 10_000;
const text = z.string().catch("");
const menuItems = z.array(z.object({ title: text, url: text }));

type Setup = {
  readonly path: string;
  readonly form: z.ZodType<readonly WebPage[]>;
  /** Begins the line that is logged when it can't be read. */
  readonly failure: string;
};

/** A menu that the maker's web host serves. The last one is remembered while the app runs. */
export class ServedMenu {
  items: readonly WebPage[] = [];
  private loading?: Promise<string | undefined> | undefined;

  constructor(
    private readonly fetch: typeof globalThis.fetch,
    private readonly setup: Setup,
  ) {}

  /** Answers what went wrong, in words for the user. */
  load() {
    return (this.loading ??= this.fetchItems().finally(() => (this.loading = undefined)));
  }

  /** It was another service's. */
  forget() {
    this.items = [];
    this.loading = undefined;
  }

  private async fetchItems() {
    const { path, form, failure } = this.setup;
    try {
      const response = await this.fetch(`${settings.webBaseUrl}${path}`, { signal: AbortSignal.timeout(timeLimit) });
      if (response.status !== 200) return `请求失败: ${response.status}`;
      this.items = form.parse(await response.json());
      return undefined;
    } catch (error) {
      print(() => `${failure}: ${printed(error)}`);
      return "加载内容失败";
    }
  }
}

export const aboutMenu = (fetch: typeof globalThis.fetch) =>
  new ServedMenu(fetch, {
    path: "/kestrova/aboutus?lang=zh",
    // Without a menu there is still the version, and the way to rate it.
    form: z
      .object({ req: z.object({ data: z.object({ topMenuItems: menuItems }) }) })
      .transform(({ req }) => req.data.topMenuItems)
      .catch([]),
    failure: "加载失败",
  });

export const helpQuestions = (fetch: typeof globalThis.fetch) =>
  new ServedMenu(fetch, {
    path: "/kestrova/qalist?lang=zh",
    form: z.object({ data: z.object({ topMenuItems: menuItems }) }).transform(({ data }) => data.topMenuItems),
    failure: "加载帮助内容失败",
  });
