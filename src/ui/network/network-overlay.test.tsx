import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { setTranslations } from "../../core/language/translations.ts";
import { showPages } from "../pages/test-pages.tsx";
import { NetworkOverlay } from "./network-overlay.tsx";

test("the page comes back when the user has seen that the network is gone, and stays until it is gone again", async () => {
  setTranslations({ A00118: "网络异常", A00119: "知道了" });
  const listeners = new Set<() => void>();
  const network = {
    isConnected: true,
    addNetworkListener: (listener: () => void) => void listeners.add(listener),
    removeNetworkListener: (listener: () => void) => void listeners.delete(listener),
  };
  const change = (isConnected: boolean) => {
    network.isConnected = isConnected;
    for (const listener of listeners) listener();
  };
  let vibrations = 0;
  const { close } = await showPages(
    { "/home": () => <button>出发</button> },
    {
      frame: (pages) => (
        <NetworkOverlay network={network} vibrate={() => vibrations++}>
          {pages}
        </NetworkOverlay>
      ),
    },
  );
  const pageButton = page.getByRole("button", { name: "出发" });
  const overlay = page.getByRole("alertdialog", { name: "网络异常" });
  await expect.element(pageButton).toBeVisible();
  await expect.poll(() => listeners.size).toBe(1);
  change(false);
  await expect.element(overlay).toBeVisible();
  await page.getByRole("button", { name: "知道了" }).click();
  await expect.element(overlay).not.toBeInTheDocument();
  await pageButton.click();
  expect(vibrations).toBe(1);
  change(false);
  await expect.element(overlay).not.toBeInTheDocument();
  change(true);
  change(false);
  await expect.element(overlay).toBeVisible();
  close();
  expect(listeners.size).toBe(0);
});
