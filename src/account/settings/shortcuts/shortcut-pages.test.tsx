import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { ConfigManager } from "../../../core/configuration/config-manager.ts";
import type { ShakeActionSetting } from "../../../core/configuration/shortcut-config.ts";
import { PreferenceStore } from "../../../core/storage/preference-store.ts";
import { setTranslations } from "../../../core/language/translations.ts";
import { createTestPhone } from "../../../platform/simulated/test-phone.ts";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { showPages } from "../../../ui/pages/test-pages.tsx";
import { ShakeActionPage } from "./shake-action-page.tsx";
import { shakeActionRoute, volumeKeyActionsRoute, type VolumeKeyActions } from "./shortcut-routes.ts";
import { VolumeKeyActionsPage } from "./volume-key-actions-page.tsx";

async function setUp() {
  const phone = await createTestPhone();
  const { platform } = phone;
  setTranslations(JSON.parse(await platform.assets.text("assets/translations/zh.json")) as Record<string, unknown>);
  const preferences = await platform.openPreferences();
  const config = new ConfigManager(new PreferenceStore(async () => preferences), () => ({
    currentState: undefined,
    onAuthState: () => () => {},
  }));
  await config.initialize();
  const table = {
    "/home": () => null,
    [shakeActionRoute.name]: (props: PageProps<{ current: ShakeActionSetting }, ShakeActionSetting>) => (
      <ShakeActionPage {...props} config={config} />
    ),
    [volumeKeyActionsRoute.name]: (props: PageProps<VolumeKeyActions>) => (
      <VolumeKeyActionsPage {...props} config={config} hasKeys />
    ),
  };
  const { pages } = await showPages(table, { phone });
  const failToStore = () => vi.spyOn(preferences, "set").mockRejectedValueOnce(new Error("full"));
  return { config, pages, failToStore };
}

test("the shake page closes with a choice that is stored, and stays when it is not", async () => {
  const { config, pages, failToStore } = await setUp();
  const choice = pages.open(shakeActionRoute, { current: "openChat" });
  await expect.element(page.getByRole("radio", { name: "对话" })).toHaveAttribute("aria-checked", "true");
  expect(page.getByRole("radio").elements()).toHaveLength(11);
  failToStore();
  await page.getByRole("radio", { name: "停止朗读" }).click();
  await expect.element(page.getByText("出错了，请稍后再试")).toBeInTheDocument();
  expect(pages.entries).toHaveLength(2);
  await page.getByRole("radio", { name: "对话" }).click();
  expect(await choice).toBe("openChat");
  expect(config.getConfigDomain("shortcut").globalShakeAction).toBe("openChat");
});

test("a volume key's row shows what was chosen, and nothing changes when the sheet is left", async () => {
  const { config, pages, failToStore } = await setUp();
  void pages.open(volumeKeyActionsRoute, config.getConfigDomain("shortcut"));
  const choose = async (row: string, action: string) => {
    await page.getByRole("button", { name: row }).click();
    await page.getByRole("dialog", { name: "选择操作" }).getByRole("radio", { name: action }).click();
  };
  const landings: (string | null)[] = [];
  addEventListener("focusin", ({ target }) => landings.push((target as Element).ariaLabel));
  await choose("音量减键，无操作", "拍照识别");
  const row = page.getByRole("button", { name: "音量减键，拍照识别" });
  await expect.element(row).toHaveFocus();
  // What a screen reader says on its return.
  expect(landings.at(-1)).toBe("音量减键，拍照识别");
  failToStore();
  await choose("音量减键，拍照识别", "停止朗读");
  await row.click();
  await page.getByRole("button", { name: "关闭弹窗" }).click();
  await expect.element(row).toHaveFocus();
  const { recognitionVolumeUpAction, recognitionVolumeDownAction } = config.getConfigDomain("shortcut");
  expect([recognitionVolumeUpAction, recognitionVolumeDownAction]).toEqual(["none", "capturePhotoRecognition"]);
});
