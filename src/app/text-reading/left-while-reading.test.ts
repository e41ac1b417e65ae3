import { afterAll, beforeAll, beforeEach, describe, test } from "vitest";
import { expectEnd, openTextPage, stages, type TextPage } from "./test-text-page.ts";

let page: TextPage;
beforeAll(async () => {
  page = await openTextPage();
});
beforeEach(() => page.mend());
afterAll(() => page.close());

describe.each(stages)("while the phone is %s", (stage) => {
  test.each([
    ["another mode", () => page.shown.set(false)],
    ["the background", () => page.phone.toBackground()],
    ["a camera that is unplugged", () => page.phone.unplugCamera(100)],
  ])("%s ends it at once, and the next tap reads", (_, leave) => expectEnd(page, stage, leave));
});
