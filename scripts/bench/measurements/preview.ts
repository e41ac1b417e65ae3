import { median, repeat, type Measurement } from "../measurement.ts";

/** The page on which one learns a long walk: how soon it can be read, and how soon its map follows. */
const preview: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await page.getByRole("button", { name: /^导航，/ }).click();
  await page.evaluate(() => {
    const phone = window.phone!;
    phone.setPosition({ latitude: 31.191, longitude: 120.1165 });
    phone.openLink("kestrova://navigation?action=calculate_routes&destination=远山超市");
  });
  await page.getByRole("button", { name: /^路线1。/ }).waitFor();
  const label = await page.getByRole("button", { name: /^路线1。/ }).getAttribute("aria-label");

  const open = () =>
    page.evaluate(async () => {
      const buttons = [...document.querySelectorAll("button")];
      const start = performance.now();
      buttons.findLast(({ textContent }) => textContent === "路线详情")!.click();
      while (!document.body.textContent.includes("出发")) await new Promise(requestAnimationFrame);
      return performance.now() - start;
    });
  const choose = () =>
    page.evaluate(async () => {
      const { maps } = window.phone!;
      const { calls } = maps.record(maps.ids.at(-1)!)!;
      const rows = [...document.querySelectorAll<HTMLElement>("li button[aria-pressed=false]")];
      const start = performance.now();
      const before = calls.length;
      rows[Math.floor(rows.length / 2)]!.click();
      while (calls.length < before + 2) await new Promise(requestAnimationFrame);
      return performance.now() - start;
    });
  const times: number[] = [];
  const choices: number[] = [];
  await repeat(9, async () => {
    times.push(await open());
    await page.waitForFunction(() => window.phone!.maps.record(window.phone!.maps.ids.at(-1)!)?.fit);
    choices.push(...(await repeat(3, choose)));
    await page.getByRole("button", { name: "返回" }).last().click();
    await page.waitForFunction(() => !document.querySelector("[data-phase=leaving]"));
  });
  return [
    [`a walk to be learned (${label}), from the press to its rows`, median(times), "ms"],
    ["a row chosen, until its place is on the map", median(choices), "ms"],
  ];
};
export default preview;
