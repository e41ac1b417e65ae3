import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { ShownPart } from "../../core/shown.ts";
import type { FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import { showPages } from "../../ui/pages/test-pages.tsx";
import { TabLink } from "../../ui/tabs/tab-link.ts";
import { lateSubPage } from "./late-sub-page.tsx";

test("whoever tries again keeps a place to go on from, whatever comes of it", async () => {
  const loads: ((isLoaded: boolean) => void)[] = [];
  const load = async () => {
    if (!(await new Promise<boolean>((resolve) => loads.push(resolve)))) throw new Error("offline");
    return { openSubPage: () => () => <p>照片</p> };
  };
  const answer = async (isLoaded: boolean) => {
    await expect.poll(() => loads.length).toBe(1);
    loads.pop()!(isLoaded);
  };
  const Late = lateSubPage({ type: "document", load }, {} as FeatureSurroundings);
  const tab = new TabLink(new ShownPart(), { lock() {}, unlock() {}, ready() {} });
  await showPages({ "/main": () => <Late tab={tab} /> });
  const retry = page.getByRole("button", { name: "重试" });
  await answer(false);
  await retry.click();
  await expect.element(page.getByText("正在加载")).toBeVisible();
  await expect.element(retry).toHaveFocus();
  await answer(false);
  await expect.element(page.getByText("这个功能没有加载成功，请检查网络后重试")).toBeVisible();
  await retry.click();
  await answer(true);
  await expect.element(page.getByText("照片")).toBeVisible();
  await expect.element(page.getByText("已加载")).toHaveFocus();
});
