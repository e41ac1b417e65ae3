import { expect, test, type Page } from "@playwright/test";

type Way = {
  /** A link, or the name of an entry in the launcher's menu. */
  by: string;
  tab: string;
  /** The title of the page before the user. */
  title: string;
  /** Nothing where what comes of it is told instead. */
  says?: string;
  /** Where the focus is, if not on the title. */
  button?: string;
};

const ways: Way[] = [
  { by: "kestrova://lookout", tab: "识别", title: "识别", says: "已打开拍照识别" },
  { by: "kestrova://auto-explore", tab: "识别", title: "识别", says: "已打开自动探索" },
  { by: "kestrova://manual-explore", tab: "识别", title: "识别", says: "已打开手动探索" },
  { by: "kestrova://document", tab: "识别", title: "识别", says: "已打开扫描文档" },
  { by: "kestrova://text", tab: "识别", title: "识别", says: "已打开实时文字" },
  { by: "kestrova://scan-card", tab: "识别", title: "识别", says: "已打开卡证拍照" },
  { by: "traffic_light_detection", tab: "识别", title: "识别", says: "已打开人行红绿灯" },
  { by: "kestrova://chat", tab: "对话", title: "对话", says: "已打开对话" },
  { by: "kestrova://recognize-latest-photo", tab: "对话", title: "对话" },
  { by: "kestrova://recognize-album-photo", tab: "对话", title: "对话", button: "从相册选照片" },
  { by: "kestrova://navigation", tab: "导航", title: "导航", says: "已打开导航" },
  { by: "kestrova://settings", tab: "设置", title: "设置", says: "已打开设置" },
];

const isLink = (by: string) => by.startsWith("kestrova:");
/** A browser opens the album only just after a touch. */
const arrivals = (page: Page) =>
  page.evaluate(() =>
    window.phone!.spoken.map(({ text }) => text).filter((text) => /^已打开(?!手机相册)|还没有完成/.test(text)),
  );

async function isThere(page: Page, { tab, title, says, button }: Way) {
  const heading = page.getByRole("heading", { level: 1, name: title });
  await expect(heading).toBeVisible();
  await expect(button ? page.getByRole("button", { name: button }) : heading).toBeFocused();
  await expect(page.getByRole("navigation").locator("[aria-current]")).toHaveText(tab);
  await expect.poll(() => arrivals(page)).toEqual(says ? [says] : []);
  await expect(page.locator("[data-phase=leaving]")).toHaveCount(0);
}

async function openApp(page: Page, address = "") {
  await page.goto(`/?phone=simulated&user=ming${address}`);
  await expect(page.getByRole("navigation")).toBeVisible();
}

/** A page that still gets ready keeps its user, and asks them to wait: they press again. */
async function openTab(page: Page, name: string) {
  const tab = page.getByRole("button", { name: new RegExp(`^${name}，4之`) });
  await expect(async () => {
    await tab.click();
    await expect(tab).toHaveAttribute("aria-current", /./, { timeout: 1000 });
  }).toPass();
}

for (const way of ways) {
  test(`${way.by} starts the app on its page`, async ({ page }) => {
    await openApp(page, `&${isLink(way.by) ? "link" : "quickAction"}=${encodeURIComponent(way.by)}`);
    await isThere(page, way);
  });
}

test("the running app goes to each page by its link, from another tab and from a page over it", async ({ page }) => {
  await openApp(page);
  for (const way of ways) {
    const from = way.tab === "设置" ? "对话" : "设置";
    await openTab(page, from);
    if (from === "设置") {
      await page.getByRole("button", { name: "音量键快捷操作" }).click();
      await expect(page.getByRole("heading", { name: "音量键快捷操作" })).toBeFocused();
    }
    await page.evaluate((by) => {
      window.phone!.spoken.length = 0;
      if (by.startsWith("kestrova:")) window.phone!.openLink(by);
      else window.phone!.openQuickAction(by);
    }, way.by);
    await isThere(page, way);
  }
});

test("a shake opens what the user has chosen for it", async ({ page }) => {
  await openApp(page);
  await page.getByRole("button", { name: /^设置/ }).click();
  await page.getByRole("button", { name: "摇一摇快捷操作，无操作" }).click();
  await page.getByRole("radio", { name: "扫描文档" }).click();
  await expect(page.getByRole("button", { name: "摇一摇快捷操作，扫描文档" })).toBeFocused();
  await page.evaluate(() => {
    window.phone!.spoken.length = 0;
    window.phone!.shake();
  });
  await isThere(page, { by: "", tab: "识别", title: "识别", says: "已打开扫描文档" });
});
