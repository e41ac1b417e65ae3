import { expect, test } from "vitest";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { showPages } from "../../ui/pages/test-pages.tsx";
import { PictureImage } from "./picture-image.tsx";

async function draw(width: number) {
  const canvas = new OffscreenCanvas(width, 10);
  canvas.getContext("2d")!.fillRect(0, 0, width, 10);
  return canvas.convertToBlob({ type: "image/jpeg" });
}

test("a photo that was replaced before somebody looked at it is shown; a broken one is told", async () => {
  const phone = await createTestPhone();
  const { files } = phone.platform;
  await files.write("/documents/photo.jpg", await draw(40));
  await files.write("/documents/broken.jpg", "no picture");
  const told: string[] = [];
  const picture = (name: string) => (
    <PictureImage path={`/documents/${name}.jpg`} url={undefined} onFail={() => told.push(name)} />
  );
  const Pictures = () => (
    <>
      <div hidden id="later">
        {picture("photo")}
      </div>
      {picture("broken")}
    </>
  );
  await showPages({ "/main": Pictures }, { phone });
  const later = () => document.querySelector<HTMLElement>("#later");
  await expect.poll(() => later()?.querySelector("img")?.src).toMatch(/^blob:/);
  await files.write("/documents/photo.jpg", await draw(20));
  later()!.hidden = false;
  await expect.poll(() => later()?.querySelector("img")?.naturalWidth).toBe(20);
  await expect.poll(() => told).toEqual(["broken"]);
});
