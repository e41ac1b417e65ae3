import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { setPrintHook } from "../../core/print.ts";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { startLogin } from "../login/test-login.ts";
import { AppReviewService } from "./app-review-service.ts";
import { AppStoreService } from "./app-store-service.ts";

let phone: SimulatedPhone;
beforeEach(async () => {
  phone = await createTestPhone();
  phone.apps.ratingDialogs = 0;
});
afterEach(() => void setPrintHook(undefined));

async function openReview() {
  const { preferences, http, pages } = await startLogin(phone);
  const { appReview, device, links } = phone.platform;
  const moment = { isCalm: true };
  const announced: string[] = [];
  const store = new AppStoreService({ device, links, pages, announcer: { announce: (text) => announced.push(text) } });
  const showRatingPrompt = () => store.showRatingPrompt();
  const review = new AppReviewService({
    preferences,
    http,
    review: appReview,
    isCalm: () => moment.isCalm,
    showRatingPrompt,
  });
  /** The numbers of the uses after which the system's dialog came. */
  const use = async (times: number) => {
    const invited: number[] = [];
    for (let time = 0; time < times; time++) {
      const before = phone.apps.ratingDialogs ?? 0;
      await review.recordFeatureUsage();
      if ((phone.apps.ratingDialogs ?? 0) > before) invited.push((await preferences.getNumber("photo_usage_count"))!);
    }
    return invited;
  };
  return { review, use, moment, pages, announced, preferences };
}

test("after ten uses, and from thirty on once a day, three times in all", async () => {
  const { use } = await openReview();
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 23), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  expect(await use(40)).toEqual([10]);
  for (const [day, invited] of [
    [2, [41]],
    [3, [43]],
    [4, []],
  ] as const) {
    vi.setSystemTime(new Date(2026, 0, day, 0, 30));
    expect(await use(2)).toEqual(invited);
  }
});

test("whoever is on the way is asked after a later use", async () => {
  const { use, moment } = await openReview();
  moment.isCalm = false;
  expect(await use(12)).toEqual([]);
  moment.isCalm = true;
  expect(await use(3)).toEqual([13]);
});

test.each([
  { maker: "HONOR", installed: ["appmarket", "mimarket"], opens: "appmarket://details?id=com.kestrova.app" },
  { maker: "vivo", installed: ["mimarket"], opens: "mimarket://details?id=com.kestrova.app" },
  { maker: "OPPO", installed: [], opens: undefined },
] as const)("without a dialog of the system's own, $maker leads to $opens", async ({ maker, installed, opens }) => {
  const { use, review, pages, announced, preferences } = await openReview();
  Object.assign(phone.apps, { maker, ratingDialogs: undefined });
  phone.apps.installed.clear();
  for (const app of installed) phone.apps.installed.add(app);
  await use(9);
  await preferences.set("photo_usage_count", 29);
  const asked = review.recordFeatureUsage();
  await expect.poll(() => pages.top.name).toBe("ConfirmationDialog");
  // Photos taken meanwhile open no second one.
  await use(2);
  expect(pages.entries).toHaveLength(2);
  pages.close(pages.top.id, true);
  await asked;
  expect([phone.apps.opened.at(-1), announced]).toEqual([opens, opens ? [] : ["未找到可用的应用市场"]]);
  expect(await preferences.getNumber("review_popup_count")).toBe(1);
});

test("a phone without any of the markets gets no question", async () => {
  const { use, pages } = await openReview();
  Object.assign(phone.apps, { maker: "samsung", ratingDialogs: undefined });
  await use(10);
  expect(pages.entries).toHaveLength(1);
});
