import { expect, type Page } from "@playwright/test";

const toSupermarket = { from: { latitude: 31.195, longitude: 120.115 }, address: "听荷路附近", to: "远山超市" };
export const toTeaHouse = {
  from: { latitude: 31.19926, longitude: 120.11687 },
  address: "兰舟街42号附近",
  to: "听雨奶茶",
};

/** On the navigation tab: asks for a trip by bus at an hour when buses run. */
export async function planTrip(page: Page, trip = toSupermarket) {
  await page.evaluate(async ({ from }) => {
    const headers = { "Content-Type": "application/json" };
    const body = JSON.stringify({ time: "10:05" });
    await window.phone!.platform.fetch("/local/clock", { method: "POST", headers, body });
    window.phone!.setPosition(from);
  }, trip);
  // The way begins where the app believes the phone to be.
  await expect(page.getByText(trip.address)).toBeVisible();
  const link = `kestrova://navigation?action=calculate_routes&destination=${trip.to}&journey_type=transit`;
  await page.evaluate((address) => window.phone!.openLink(address), link);
}
