import { expect, test } from "vitest";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { ImageSaverService, resolveImageExtension } from "./image-saver-service.ts";

const png = [137, 80, 78, 71, 13, 10];
const webp = [...new TextEncoder().encode("RIFF1234WEBP")];

test.each([
  ["/a/photo.JPEG", png, "jpg"],
  ["/a/photo.webp", png, "webp"],
  ["/a.b/scan", png, "png"],
  ["/a/x.gif", [71, 73, 70, 56], "jpg"],
  ["/a/scan", webp, "webp"],
  ["/a/scan", webp.slice(0, 10), "jpg"],
])("%s that begins with %j is saved as %s", (path, bytes, extension) => {
  expect(resolveImageExtension(path, Uint8Array.from(bytes))).toBe(extension);
});

test("a picture is saved when the phone says so, and no failure reaches the caller", async () => {
  const phone = await createTestPhone();
  const { files, channels } = phone.platform;
  const saver = new ImageSaverService(files, channels);
  const path = `${files.temporaryDirectory}/scan`;
  await files.write(path, Uint8Array.from(png));
  expect(await saver.saveImageFile(path)).toBe(true);
  expect(phone.photoLibrary.photos[0]).toMatchObject({ name: expect.stringMatching(/^kestrova_\d{13}\.png$/) });
  expect(phone.photoLibrary.photos[0]!.image).toMatchObject({ type: "image/png", size: png.length });
  phone.photoLibrary.isFull = true;
  expect(await saver.saveImageFile(path)).toBe(false);
  expect(await saver.saveImageFile("/temporary/lost.jpg")).toBe(false);
});
