import { fileURLToPath } from "node:url";
import { expect, test, type Page } from "@playwright/test";
import { findChromium } from "../scripts/set-up.mjs";
import { testFlags } from "./chromium-flags.ts";

const sentences = fileURLToPath(new URL("../src/platform/simulated/recordings/two-sentences.wav", import.meta.url));

test.use({
  launchOptions: {
    executablePath: findChromium(),
    args: [...testFlags, `--use-file-for-fake-audio-capture=${sentences}%noloop`],
  },
});

type Wish = {
  action: string;
  params?: Record<string, string>;
  /** The same wish aloud. */
  words?: string;
  /** The title of the page that answers it. */
  title: string;
  says: string;
  shows?: string;
};

const toTheBank = { title: "路线规划", says: "请选择到兰汀银行的路线", shows: "终点 兰汀银行" };
const wishes: Wish[] = [
  { action: "calculate_routes", params: { destination: "兰汀银行" }, words: "去兰汀银行", ...toTheBank },
  { action: "calculate_routes", params: { destination: "兰汀银行", journey_type: "balloon" }, ...toTheBank },
  { action: "calculate_routes", title: "导航", says: "请告诉我您要去哪里" },
  {
    action: "search_nearby",
    params: { query: "厕所" },
    words: "附近的厕所",
    title: "搜索",
    says: "找到5个地点",
    // On a walk it is measured from the place on the way, which comes and goes with the positions by some metres.
    shows: "溪桥天地公共厕所，(19|20)\\d米",
  },
  { action: "search_nearby", title: "导航", says: "请告诉我您要搜索什么" },
  { action: "get_current_location", words: "我在哪里", title: "导航", says: "您当前在溪桥区溪桥大道167号" },
];

const linkOf = ({ action, params }: Wish) =>
  `kestrova://navigation?${String(new URLSearchParams({ action, ...params }))}`;
const nameOf = (wish: Wish) => `${wish.action} ${Object.values(wish.params ?? {}).join(" ")}`;
const heard = (page: Page) => page.evaluate(() => window.phone!.spoken.map(({ text }) => text));
const forget = (page: Page) => page.evaluate(() => void (window.phone!.spoken.length = 0));

const app = "/?phone=simulated&user=ming";

async function openApp(page: Page) {
  await page.goto(app);
  await expect(page.getByRole("navigation")).toBeVisible();
}

async function isGranted(page: Page, { title, says, shows }: Wish) {
  await expect(page.getByRole("heading", { level: 1, name: title, exact: true })).toBeVisible();
  await expect.poll(() => heard(page)).toContain(says);
  if (shows) await expect(page.getByRole("button", { name: new RegExp(`^${shows}`) })).toBeVisible();
  await expect.poll(() => page.locator(":focus").count()).toBe(1);
  expect((await heard(page)).filter((text) => text === says || text.startsWith("您当前在"))).toEqual([says]);
}

for (const wish of wishes) {
  test(`${nameOf(wish)}: a link that starts the app`, async ({ page }) => {
    // The tab bar is no sign of a start: half a second later a page may lie over it.
    await page.goto(`${app}&link=${encodeURIComponent(linkOf(wish))}`);
    await isGranted(page, wish);
  });

  const { words } = wish;
  if (words) {
    test(`${nameOf(wish)}: aloud`, async ({ page }) => {
      await openApp(page);
      await page.getByRole("button", { name: /^导航，/ }).click();
      await expect(page.getByText("溪桥大道167号附近")).toBeVisible();
      await page.evaluate((text) => window.phone!.setSpeechText(text), words);
      await page.getByRole("button", { name: "语音输入" }).click();
      await isGranted(page, wish);
    });
  }
}

const ways: Record<string, (page: Page, wish: Wish) => Promise<unknown>> = {
  "the launcher, from another tab": async (page, { action, params = {} }) => {
    await page.getByRole("button", { name: /^对话，/ }).click();
    await forget(page);
    await page.evaluate((entry) => window.phone!.openQuickAction(entry), {
      intentName: "open_navigation",
      actionId: action,
      params,
    });
  },
  "a link, from a page over the tab": async (page, wish) => {
    await page.getByRole("button", { name: /^设置，/ }).click();
    await page.getByRole("button", { name: "音量键快捷操作" }).click();
    await expect(page.getByRole("heading", { name: "音量键快捷操作" })).toBeFocused();
    await forget(page);
    await page.evaluate((link) => window.phone!.openLink(link), linkOf(wish));
  },
  "a link, from another app": async (page, wish) => {
    await page.evaluate(() => window.phone!.toBackground());
    await forget(page);
    await page.evaluate((link) => {
      window.phone!.openLink(link);
      setTimeout(() => window.phone!.toForeground(), 500);
    }, linkOf(wish));
  },
};

for (const [name, come] of Object.entries(ways)) {
  test(`every wish by ${name}`, async ({ page }) => {
    await openApp(page);
    for (const wish of wishes) {
      await come(page, wish);
      await isGranted(page, wish);
      await page.evaluate(() => window.phone!.openLink("kestrova://navigation"));
      await expect(page.locator("[data-page]")).toHaveCount(1);
    }
  });
}

test("no wish ends a walk or begins another, and a walk chosen after a link begins at its title", async ({ page }) => {
  await openApp(page);
  await page.getByRole("button", { name: /^导航，/ }).click();
  await page.evaluate((link) => window.phone!.openLink(link), linkOf(wishes[0]!));
  await page.getByRole("button", { name: "开始导航" }).click();
  const journey = page.getByRole("heading", { name: "前往兰汀银行" });
  await expect(journey).toBeFocused();
  for (const wish of wishes) {
    const isWay = wish.action === "calculate_routes";
    await page.getByRole("button", { name: /^对话，/ }).click();
    await forget(page);
    await page.evaluate((link) => window.phone!.openLink(link), linkOf(wish));
    await isGranted(page, {
      ...wish,
      ...(isWay && { says: "正在导航中，请先退出当前导航", shows: "退出导航" }),
      title: wish.title === "搜索" ? "搜索" : "前往兰汀银行",
    });
    await page.evaluate(() => window.phone!.openLink("kestrova://navigation"));
    await expect(journey).toBeFocused();
  }
});
