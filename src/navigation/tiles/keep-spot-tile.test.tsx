import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { showPages } from "../../ui/pages/test-pages.tsx";
import type { NavigationDataService } from "../places/navigation-data-service.ts";
import { KeepSpotTile } from "./keep-spot-tile.tsx";

test("who can't be located hears why at once, and waits only where that may help", async () => {
  let trouble = "";
  let searches = 0;
  const find = async () => {
    searches++;
    return undefined;
  };
  const spots = { onMove: () => () => {}, data: {} as NavigationDataService, favorites: [] };
  const tile = () => <KeepSpotTile here={() => undefined} trouble={() => trouble} find={find} {...spots} />;
  await showPages({ "/tile": tile });
  const press = () => page.getByRole("button", { name: "收藏当前位置" }).click();
  await press();
  await expect.element(page.getByRole("log")).toHaveTextContent("无法获取当前位置");
  trouble = "无法定位，请检查手机的定位是否已打开";
  await press();
  await expect.element(page.getByRole("log")).toHaveTextContent(trouble);
  expect(searches).toBe(1);
});
