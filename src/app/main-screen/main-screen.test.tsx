import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { DomainEvent } from "../../core/events/app-event.ts";
import { setTranslations } from "../../core/language/translations.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { pause } from "../../platform/waiting/pause.ts";
import { showPages } from "../../ui/pages/test-pages.tsx";
import { TabFrame } from "../../ui/tabs/tab-frame.tsx";
import type { SubPages, Tab, TabPageProps } from "../../ui/tabs/tab-page.ts";
import { runsUntilStopped } from "../../ui/tabs/ask-to-wait.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { albumImageRecognitionRoute } from "../../vision/album/album-image-recognition-route.ts";
import { MainScreen } from "./main-screen.tsx";
import { createTestServices } from "./test-services.ts";

async function showMainScreen(link: string | null = null) {
  setTranslations({ A00016: "识别", A00017: "对话", A00018: "设置", A00166: "请稍等", A00210: "导航" });
  const phone = await createTestPhone({ link });
  const services = await createTestServices(phone);
  const heard: string[] = [];
  const tabs: Record<string, Tab> = {};
  const opened: { subPages?: SubPages } = {};
  const broken = new Set<string>();
  const tabPage = (name: string) =>
    function TestPage({ tab }: TabPageProps) {
      tabs[name] = tab;
      if (broken.has(name)) throw new Error("broken");
      useShownChange((isVisible) => heard.push(`${name} ${isVisible ? "shown" : "hidden"}`));
      useTabPage(tab, {
        openRoute: ({ segments }) => void heard.push(`${name} opens ${segments.join("/")}`),
        handleIntent: ({ data }: DomainEvent) => {
          heard.push(`${name} does ${String(data["actionId"])}`);
          return "还不能导航";
        },
      });
      return <TabFrame title={name}>…</TabFrame>;
    };
  const Navigation = tabPage("导航");
  const tabPages = {
    recognition: tabPage("识别"),
    chat: tabPage("对话"),
    settings: tabPage("设置"),
    navigation: ({ tab }: TabPageProps) => {
      opened.subPages = tab.subPages!;
      return <Navigation tab={tab} />;
    },
  };
  const table = {
    "/main": () => <MainScreen services={services} tabPages={tabPages} />,
    [albumImageRecognitionRoute.name]: () => <h1>照片</h1>,
  };
  const { pages } = await showPages(table, { phone });
  const bar = page.getByRole("navigation", { name: "标签栏" });
  await expect.poll(() => heard).not.toEqual([]);
  return { phone, services, heard, tabs, opened, broken, pages, bar };
}

const title = (name: string) => page.getByRole("heading", { name });

test("each page learns when it is shown and hidden, and nothing of a hidden one is in reach", async () => {
  const { phone, heard, bar } = await showMainScreen();
  await expect.poll(() => heard).toEqual(["识别 shown"]);
  await expect.element(title("识别")).toHaveFocus();
  await bar.getByRole("button", { name: "对话，4之3" }).click();
  await expect.poll(() => heard).toEqual(["识别 shown", "识别 hidden", "对话 shown"]);
  heard.length = 0;
  await expect.element(title("对话")).toBeVisible();
  expect(page.getByRole("heading").elements()).toHaveLength(1);
  phone.toBackground();
  phone.toForeground();
  expect(heard).toEqual(["对话 hidden", "对话 shown"]);
});

test("a link that starts the app reaches its page, and the first tab is never shown", async () => {
  const { heard, services } = await showMainScreen("kestrova://recognize-album-photo");
  await expect.poll(() => heard).toContain("对话 opens recognizeAlbumPhoto");
  expect(heard.filter((line) => line !== "识别 hidden")).toEqual(["对话 shown", "对话 opens recognizeAlbumPhoto"]);
  await expect.element(title("对话")).toHaveFocus();
  await expect.poll(() => services.spoken).toEqual(["已打开手机相册"]);
});

test("a locked page keeps the user until it lets go, and nothing false is said meanwhile", async () => {
  const { phone, services, tabs, bar } = await showMainScreen();
  tabs["识别"]!.lock("photo");
  const settings = bar.getByRole("button", { name: "设置，4之4" });
  await settings.click();
  await settings.click();
  // The title, which takes the focus when the screen stands, leaves it to whoever was faster.
  await pause(400);
  await expect.element(settings).toHaveFocus();
  phone.openLink("kestrova://chat");
  await pause(1000);
  expect(services.spoken).toEqual([]);
  await expect.element(page.getByText("请稍等").first()).toBeVisible();
  await expect.element(title("识别")).toBeVisible();
  tabs["识别"]!.unlock("photo");
  await expect.element(title("对话")).toHaveFocus();
  await expect.poll(() => services.spoken).toEqual(["已打开对话"]);
});

test("an action for the navigation waits for its page, and for the end of a journey", async () => {
  const { phone, services, heard, opened } = await showMainScreen();
  const findWay = "kestrova://navigation?action=calculate_routes&destination=x";
  phone.openLink(findWay);
  await expect.poll(() => heard).toContain("导航 does calculate_routes");
  await expect.poll(() => services.spoken.splice(0)).toEqual(["还不能导航"]);
  opened.subPages!.open(() => <h1>行程</h1>);
  await expect.element(title("行程")).toBeVisible();
  expect(title("导航").elements()).toHaveLength(0);
  phone.openLink(findWay);
  await expect.poll(() => services.spoken).toEqual(["正在导航中，请先退出当前导航"]);
  expect(heard.filter((line) => line === "导航 does calculate_routes")).toHaveLength(1);
  opened.subPages!.close();
  await expect.element(title("导航")).toBeVisible();
});

test("the fault of one tab takes no other with it", async () => {
  const { broken, heard, bar } = await showMainScreen();
  vi.spyOn(console, "error").mockImplementation(() => {}); // React reports what it has caught
  broken.add("导航");
  await bar.getByRole("button", { name: "导航，4之2" }).click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("页面出错了。");
  const back = bar.getByRole("button", { name: "识别，4之1" });
  // A second tap within 300 ms doesn't count.
  await expect.poll(() => back.click().then(() => heard)).toEqual(["识别 shown", "识别 hidden", "识别 shown"]);
  await expect.element(title("识别")).toBeVisible();
});

test("nothing takes the app from somebody on a crossing, on a walk or with the phone in a pocket", async () => {
  const { phone, services, heard, tabs, opened } = await showMainScreen();
  const taken: string[] = [];
  const take = (when: string) => services.ledUser.whenFree(async () => void taken.push(when));
  tabs["识别"]!.lock(runsUntilStopped);
  await take("crossing");
  expect(taken).toEqual([]);
  tabs["识别"]!.unlock(runsUntilStopped);
  // Its last words are heard first.
  expect(taken).toEqual([]);
  await expect.poll(() => taken).toEqual(["crossing"]);

  phone.openLink("kestrova://navigation");
  await expect.poll(() => heard).toContain("导航 shown");
  opened.subPages!.open(() => <h1>行程</h1>);
  await take("walk");
  await take("later on the walk");
  phone.toBackground();
  opened.subPages!.close();
  expect(taken).toEqual(["crossing"]);
  phone.toForeground();
  await expect.poll(() => taken).toEqual(["crossing", "later on the walk"]);
});

test("back leaves the app only when it is pressed twice", async () => {
  const { phone } = await showMainScreen();
  const exit = vi.spyOn(phone.platform.system, "exit").mockResolvedValue();
  const note = page.getByText("再按一次返回键退出").first();
  phone.pressBack();
  await expect.element(note).toBeVisible();
  await pause(2100);
  phone.pressBack();
  expect(exit).not.toHaveBeenCalled();
  phone.pressBack();
  expect(exit).toHaveBeenCalledOnce();
});

/** Told apart by its width. */
function photo(width: number) {
  const canvas = new OffscreenCanvas(width, 10);
  canvas.getContext("2d");
  return canvas.convertToBlob({ type: "image/jpeg" });
}

test("the newest shared picture opens when the app is there, then the chat; a link on the way leads elsewhere", async () => {
  const { phone, pages } = await showMainScreen();
  const { files } = phone.platform;
  const left = () => files.list(files.temporaryDirectory);
  const shownWidth = async () => {
    const { imagePath } = pages.top.args as { imagePath: string };
    return (await createImageBitmap(await files.blob(imagePath))).width;
  };
  phone.toBackground();
  await phone.shareImage(await photo(11));
  await phone.shareImage(await photo(12));
  await expect.poll(() => left().filter((path) => path.includes("/shared/"))).toEqual([]);
  // The older one's copy goes a moment later.
  await expect.poll(left).toHaveLength(1);
  expect(pages.entries).toHaveLength(1);
  phone.toForeground();
  await expect.element(title("照片")).toBeVisible();
  expect(await shownWidth()).toBe(12);

  // Also while the last one's page is open.
  await phone.shareImage(await photo(13));
  await expect.poll(shownWidth).toBe(13);
  await expect.element(title("照片")).toBeVisible();
  expect(pages.entries).toHaveLength(2);
  pages.close(pages.top.id);
  await expect.element(title("对话")).toHaveFocus();
  await expect.poll(left).toEqual([]);

  phone.openLink("kestrova://settings");
  await expect.element(title("设置")).toBeVisible();
  await expect.poll(() => pages.entries.length).toBe(1);
  await phone.shareImage(await photo(14));
  await expect.element(title("照片")).toBeVisible();
  phone.openLink("kestrova://settings");
  await expect.poll(() => pages.entries.length).toBe(1);
  await expect.element(title("设置")).toBeVisible();
});
