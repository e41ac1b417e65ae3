import { median, repeat, type Measurement } from "../measurement.ts";

const start: Measurement = async ({ openPage }) => {
  const times = await repeat(3, async () => {
    const page = await openPage();
    const begin = performance.now();
    await page.goto("/?phone=simulated&user=ming", { waitUntil: "commit" });
    await page.getByRole("button").first().waitFor();
    return performance.now() - begin;
  });
  return [["address to first button, nothing in the cache", median(times), "ms"]];
};
export default start;
