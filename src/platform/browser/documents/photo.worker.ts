import { serveFunctions } from "../../workers/serve-functions.ts";
import { cutOutPage, type PageCorners } from "./cut-out-page.ts";

const jpeg = { type: "image/jpeg", quality: 0.95 } as const;

/** Upright, as it is shown, whatever its file says of how the phone was held. */
async function decode(photo: Blob) {
  try {
    return await createImageBitmap(photo);
  } catch {
    throw new TypeError("This file is no picture");
  }
}

function canvasOf(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height);
  return { canvas, context: canvas.getContext("2d", { alpha: false, willReadFrequently: true })! };
}

const functions = {
  cutOutPage: async (photo: Blob, corners: PageCorners, expandRatio: number) => {
    const picture = await decode(photo);
    const { width, height } = picture;
    const { context } = canvasOf(width, height);
    context.drawImage(picture, 0, 0);
    picture.close();
    const page = cutOutPage(
      { rgba: context.getImageData(0, 0, width, height).data, width, height },
      corners,
      expandRatio,
    );
    const cut = canvasOf(page.width, page.height);
    cut.context.putImageData(new ImageData(page.rgba, page.width, page.height), 0, 0);
    return cut.canvas.convertToBlob(jpeg);
  },
  /** Clockwise; the picture grows where its corners need room. */
  rotate: async (photo: Blob, degrees: number) => {
    const picture = await decode(photo);
    const angle = (degrees * Math.PI) / 180;
    const [along, across] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
    const { canvas, context } = canvasOf(
      Math.round(picture.width * along + picture.height * across),
      Math.round(picture.width * across + picture.height * along),
    );
    context.fillStyle = "#fff";
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.translate(canvas.width / 2, canvas.height / 2);
    context.rotate(angle);
    context.drawImage(picture, -picture.width / 2, -picture.height / 2);
    picture.close();
    return canvas.convertToBlob(jpeg);
  },
};
export type PhotoFunctions = typeof functions;

serveFunctions(functions);
