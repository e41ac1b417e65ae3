import AxeBuilder from "@axe-core/playwright";
import { expect, test, type Page } from "@playwright/test";

type Held = Partial<Parameters<NonNullable<Window["phone"]>["holdOverTable"]>[0]>;

async function openScanner(page: Page, action: string, held: Held) {
  await page.goto(`/?phone=simulated&user=ming&quickAction=${action}`);
  await expect(page.getByRole("button", { name: "开始识别" })).toBeVisible();
  await page.evaluate((view) => {
    window.phone!.cameraFilm = "table";
    window.phone!.holdOverTable({ x: 0, y: 0, leftUp: 0, topUp: 0, ...view });
  }, held);
}

const spoken = (page: Page) => page.evaluate(() => window.phone!.spoken.map(({ text }) => text).join(""));
const temporaryPhotos = (page: Page) =>
  page.evaluate(() => window.phone!.platform.files.list("/temporary").filter((path) => path.endsWith(".jpg")));

test("a letter that lies upside down becomes a list of its lines, and the next sheet is looked for", async ({
  page,
}) => {
  await openScanner(page, "scan_document", { sheet: "letter", height: 33, turn: 180, x: 5 });
  await page.getByRole("button", { name: "开始识别" }).click();
  await expect.poll(() => spoken(page)).toMatch(/平移/);
  await page.evaluate(() => window.phone!.holdOverTable({ x: 0 }));
  const lines = page.getByRole("listitem");
  await expect(lines.first()).toBeFocused();
  await expect(lines.first()).toContainText("王阿姨");
  await expect(lines.filter({ hasText: "021-5555-0126" })).toBeVisible();
  await expect(lines.last()).toContainText("九月三日");
  expect(await page.evaluate(() => window.phone!.sounds.map(({ asset }) => asset))).toEqual([
    "sounds/loading.mp3",
    "sounds/bingo.mp3",
  ]);
  expect((await new AxeBuilder({ page }).analyze()).violations).toEqual([]);
  await page.getByRole("button", { name: "朗读全文" }).click();
  await expect.poll(() => spoken(page)).toContain("谢谢您一直记得我们");
  await page.evaluate(() => window.phone!.holdOverTable({ x: 90 }));
  await page.getByRole("button", { name: "返回" }).click();
  await page.getByRole("button", { name: "停止识别" }).click();
  await expect.poll(() => spoken(page)).toMatch(/已停止识别$/);
  expect(await temporaryPhotos(page)).toEqual([]);
});

test("a card that lies on its side is told, and stands upright in the album", async ({ page }) => {
  await openScanner(page, "scan_card", { sheet: "card", height: 14, turn: 97 });
  await page.getByRole("button", { name: "开始识别" }).click();
  await expect.poll(() => spoken(page)).toMatch(/已开始识别.*保持稳定.*(借书证|卡证识别失败)/);
  const looks = await page.evaluate(async () => {
    const photo = await createImageBitmap(window.phone!.photoLibrary.photos[0]!.image);
    const canvas = new OffscreenCanvas(photo.width, photo.height).getContext("2d")!;
    canvas.drawImage(photo, 0, 0);
    const isBlue = (y: number) => {
      const [red, , blue] = canvas.getImageData(photo.width * 0.9, photo.height * y, 1, 1).data;
      return blue! - red! > 60;
    };
    return { shape: photo.width / photo.height / 1.586, isTopBlue: isBlue(0.15), isBottomBlue: isBlue(0.85) };
  });
  expect(Math.abs(looks.shape - 1)).toBeLessThan(0.02);
  expect(looks).toMatchObject({ isTopBlue: true, isBottomBlue: false });
  await expect(page.getByRole("button", { name: "开始识别" })).toBeVisible();
  expect(await page.evaluate(() => window.phone!.log.filter((line) => /借书证|9026/.test(line)))).toEqual([]);
  expect(await temporaryPhotos(page)).toEqual([]);
});
