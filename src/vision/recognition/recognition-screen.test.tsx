import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { PermissionRequestRecord } from "../../ui/permissions/permission-request-record.ts";
import { ConfigManager } from "../../core/configuration/config-manager.ts";
import { PreferenceStore } from "../../core/storage/preference-store.ts";
import { AppRouteRegistry } from "../../core/routes/app-route-registry.ts";
import { AppRouteService } from "../../core/routes/app-route-service.ts";
import { appRouteTarget } from "../../core/routes/app-route-target.ts";
import { AccessibilityServiceHelper } from "../../core/screen-reader/accessibility-service-helper.ts";
import { ShortcutManager } from "../../core/shortcuts/shortcut-manager.ts";
import { ShortcutRegistry } from "../../core/shortcuts/shortcut-registry.ts";
import { setTranslations } from "../../core/language/translations.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { showPages } from "../../ui/pages/test-pages.tsx";
import { TabLink } from "../../ui/tabs/tab-link.ts";
import type { Tab, TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { ShownPart } from "../../core/shown.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { CameraService } from "../camera/camera-service.ts";
import { RecognitionScreen } from "./recognition-screen.tsx";
import type { RecognitionType } from "../modes/recognition-type.ts";

/** The tab with pages that only say what they hear. */
async function showRecognition(types: readonly RecognitionType[]) {
  setTranslations({
    A00020: "拍照识别",
    A00023: "闪光灯已关闭",
    A00024: "后置摄像头",
    A00025: "前置摄像头",
    A00035: "闪光灯已打开",
    A00144: "扫描文档",
    A00145: "实时文字",
    A00166: "请稍等",
    A00177: "现在是自动探索",
    A00178: "现在是手动探索",
    A00245: "楼层检测",
  });
  const phone = await createTestPhone();
  phone.setPermission("camera", "granted");
  const { platform } = phone;
  const auth = { currentState: { status: "unauthenticated" } as const, onAuthState: () => () => {} };
  const preferences = new PreferenceStore(() => platform.openPreferences());
  const config = new ConfigManager(preferences, () => auth);
  await config.initialize();
  const spoken: string[] = [];
  const speech = { speakText: (text: string) => void spoken.push(text), stopAllSpeech: async () => {} };
  const shortcuts = new ShortcutRegistry();
  const camera = new CameraService(platform);
  const services = {
    camera,
    config,
    shortcuts,
    speech,
    routes: new AppRouteService(new AppRouteRegistry(), platform.channels, auth, speech),
    permissionRecord: new PermissionRequestRecord(preferences),
    screenReaders: new AccessibilityServiceHelper(platform.channels),
  };
  const heard: string[] = [];
  const tabs: Partial<Record<RecognitionType, Tab>> = {};
  const subPages = types.map((type) => ({
    type,
    Page: ({ tab }: TabPageProps) => {
      tabs[type] = tab;
      useShownChange((isVisible) => heard.push(`${type} ${isVisible ? "shown" : "hidden"}`));
      useTabPage(tab, {
        openRoute: ({ actionId, params }) => void heard.push(`${type} ${actionId} ${params["question"]}`),
      });
      return <p>{type}</p>;
    },
  }));
  const locks = new Set<string>();
  const shown = new ShownPart();
  const link = new TabLink(shown, {
    lock: (source) => void locks.add(source),
    unlock: (source) => void locks.delete(source),
    ready: () => {},
  });
  const table = { "/main": () => <RecognitionScreen tab={link} services={services} subPages={subPages} /> };
  await showPages(table, { phone });
  shown.set(true);
  await expect.poll(() => camera.isCameraReady).toBe(true);
  const openRoute = (segment: string, actionId?: string, params = {}) => {
    let answer: unknown;
    link.whenStanding((tabPage) => (answer = tabPage.openRoute?.(appRouteTarget([segment], actionId, params))));
    return answer;
  };
  const press = (trigger: "volumeUp" | "volumeDown") => new ShortcutManager(shortcuts).dispatch({ trigger });
  return { camera, config, heard, tabs, locks, shown, spoken, openRoute, press };
}

const modes = page.getByRole("slider", { name: "识别模式" });

test("modes are changed on one node and by the volume keys, and not while a page is at work", async () => {
  const { config, heard, tabs, locks, spoken, press } = await showRecognition(["imageRecognition", "document", "text"]);
  expect(heard).toEqual(["imageRecognition shown"]);
  modes.element().focus();
  await userEvent.keyboard("{ArrowUp}");
  await expect.element(modes).toHaveAttribute("aria-valuetext", "扫描文档");
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  await expect.element(modes).toHaveAttribute("aria-valuetext", "实时文字");
  await expect.element(page.getByText("text")).toBeVisible();
  await expect.poll(() => heard.at(-1)).toBe("text shown");

  tabs.text!.lock("text_scaner_screen");
  expect([...locks]).toEqual(["text_scaner_screen"]);
  await userEvent.keyboard("{ArrowUp}");
  await expect.element(modes).toHaveAttribute("aria-valuetext", "实时文字");
  tabs.text!.unlock("text_scaner_screen");
  expect(locks.size).toBe(0);

  const shortcut = config.getConfigDomain("shortcut");
  await config.updateConfigDomain("shortcut", { ...shortcut, recognitionVolumeUpAction: "nextRecognitionType" });
  await press("volumeUp");
  await press("volumeUp");
  await expect.element(modes).toHaveAttribute("aria-valuetext", "扫描文档");
  await expect.poll(() => spoken).toEqual(["扫描文档"]);
});

test("a route reaches its page once that is shown, or says why not", async () => {
  const { heard, tabs, openRoute } = await showRecognition(["imageRecognition", "document"]);
  expect(openRoute("document")).toBeUndefined();
  await expect.poll(() => heard.at(-1)).toBe("document shown");
  heard.length = 0;
  expect(openRoute("imageRecognition", "capture", { question: "红灯还是绿灯" })).toBeUndefined();
  expect(heard).toEqual(["document hidden", "imageRecognition shown", "imageRecognition capture 红灯还是绿灯"]);

  tabs.imageRecognition!.lock("image_recognition_screen");
  expect(openRoute("document")).toBe("请稍等");
  tabs.imageRecognition!.unlock("image_recognition_screen");
  expect(heard).toHaveLength(3);
});

test("who changes the way of exploring hears it once; a route says it itself", async () => {
  const { openRoute } = await showRecognition(["imageRecognition", "autoExplore", "explore"]);
  openRoute("autoExplore");
  openRoute("explore");
  await page.getByRole("button", { name: "现在是手动探索" }).click();
  await expect.element(page.getByRole("button", { name: "现在是自动探索" })).toBeVisible();
  await expect.element(page.getByRole("log")).toHaveTextContent(/^现在是自动探索$/);
});

test("light and zoom go with the tab and come back with it; a mode without a camera puts it out", async () => {
  const { camera, config, press, shown, openRoute } = await showRecognition(["imageRecognition", "floorDetection"]);
  await page.getByRole("button", { name: "闪光灯已关闭" }).click();
  await expect.element(page.getByRole("button", { name: "闪光灯已打开" })).toBeVisible();
  const zoom = page.getByRole("slider", { name: "变焦" });
  zoom.element().focus();
  await userEvent.keyboard("{ArrowUp}");
  await expect.element(zoom).toHaveAttribute("aria-valuetext", "2.0倍变焦");

  shown.set(false);
  await expect.poll(() => camera.isCameraReady).toBe(false);
  shown.set(true);
  await expect.poll(() => camera.currentZoom).toBe(2);
  await expect.poll(() => camera.appliedFlashMode).toBe("torch");

  openRoute("floorDetection");
  await expect.poll(() => camera.isCameraReady).toBe(false);
  await expect.element(zoom).not.toBeInTheDocument();
  // The volume keys lead on from there, also after another tab.
  await config.updateConfigDomain("shortcut", { recognitionVolumeUpAction: "nextRecognitionType" });
  shown.set(false);
  shown.set(true);
  await press("volumeUp");
  await expect.element(zoom).toHaveAttribute("aria-valuetext", "2.0倍变焦");
});

test("another lens begins with its ordinary picture, and is there again after a mode that needs the back", async () => {
  const { camera, openRoute } = await showRecognition(["imageRecognition", "text"]);
  const zoom = page.getByRole("slider", { name: "变焦" });
  zoom.element().focus();
  await userEvent.keyboard("{ArrowUp}");
  await expect.poll(() => camera.currentZoom).toBe(2);
  await page.getByRole("button", { name: "后置摄像头" }).click();
  await expect.element(page.getByRole("button", { name: "前置摄像头" })).toBeVisible();
  await expect.poll(() => camera.isCameraReady && camera.currentZoom).toBe(1);

  openRoute("text");
  await expect.poll(() => camera.isCameraReady && camera.lensDirection).toBe("back");
  openRoute("imageRecognition");
  await expect.poll(() => camera.isCameraReady && camera.lensDirection).toBe("front");
  expect(camera.currentZoom).toBe(1);
});
