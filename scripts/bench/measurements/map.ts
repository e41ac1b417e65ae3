import { type Measurement, median } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

/** The town's map: asked, walked and dragged. */
const map: Measurement = async ({ openApp }) => {
  const page = await openApp();
  const asked = await page.evaluate(async () => {
    const { channels } = window.phone!.platform;
    const timed = async (method: string, args: unknown) => {
      const start = performance.now();
      await channels.invoke("amap_native", method, args, null);
      return performance.now() - start;
    };
    const repeated = async (method: string, args: unknown) => {
      const times: number[] = [];
      for (let time = 0; time < 15; time++) times.push(await timed(method, args));
      return times;
    };
    const ends = { originLat: 31.19, originLng: 120.118, destLat: 31.205, destLng: 120.13 };
    return {
      first: await timed("searchPOI", { keyword: "药房", page: 1 }),
      searches: await repeated("searchPOI", { keyword: "望澜第一医院", page: 1 }),
      ways: await repeated("calculateWalkingRoute", ends),
    };
  });

  await page.evaluate(async () => {
    const place = document.createElement("div");
    place.style.cssText = "position:fixed;inset:0;z-index:9999";
    document.body.append(place);
    window.phone!.platform.views.show("amap_native_view", { latitude: 31.1969, longitude: 120.1235 }, place);
  });
  await page.waitForTimeout(1500);
  const worked = await watchThread(page);
  const frames = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const [start, end] = [performance.now(), performance.now() + 3000];
        let count = 0;
        const next = (now: number) =>
          now < end ? (count++, requestAnimationFrame(next)) : resolve(count / ((now - start) / 1000));
        requestAnimationFrame(next);
      }),
  );
  await page.mouse.move(200, 400);
  await page.mouse.down();
  for (let step = 0; step < 150; step++) await page.mouse.move(200 + 80 * Math.sin(step / 12), 400 + (step % 60) * 2);
  await page.mouse.up();
  const perSecond = await frames;
  const cost = await worked();
  return [
    ["first search, the map loaded with it", asked.first, "ms"],
    ["a search", median(asked.searches), "ms"],
    ["three ways of about 2 km", median(asked.ways), "ms"],
    ["frames a second while the map is dragged", perSecond, ""],
    ["the page's thread for a frame", cost / (perSecond * 3), "ms"],
  ];
};
export default map;
