import { expect, type Locator } from "@playwright/test";

/** Presses a key on a control. A page that has just come leads the focus to its title once: the control has it after that. */
export async function pressKey(control: Locator, key: string) {
  const page = control.page();
  await expect(page.locator("[data-phase=entering], [data-phase=leaving]")).toHaveCount(0);
  await expect(async () => {
    await control.focus();
    await page.waitForTimeout(500);
    await expect(control).toBeFocused({ timeout: 1 });
  }).toPass();
  await page.keyboard.press(key);
}
