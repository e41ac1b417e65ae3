import { afterAll, beforeAll, beforeEach, describe, test } from "vitest";
import { until } from "../test-app.ts";
import { expectEnd, expectNextTapReads, openTextPage, stages, type TextPage } from "./test-text-page.ts";

let page: TextPage;
beforeAll(async () => {
  page = await openTextPage();
});
beforeEach(() => page.mend());
afterAll(() => page.close());

describe.each(stages)("while the phone is %s", (stage) => {
  test.each([
    ["a tap", () => page.tap()],
    [
      "two quick taps",
      () => {
        page.tap();
        page.tap();
      },
    ],
  ])("%s ends it at once, and the next tap reads", (_, leave) => expectEnd(page, stage, leave));
});

test("a start and a stop before it has begun leave nothing running", async () => {
  const { tap, isAtRest, spoken, phone } = page;
  const before = phone.spoken.length;
  tap();
  tap();
  await until(() => spoken().slice(before).includes("已停止识别"));
  await until(isAtRest);
  await expectNextTapReads(page);
});
