import { cameraFilms, type CameraFilm } from "../../platform/simulated/camera/camera-films.ts";
import { filmSize } from "../../platform/simulated/camera/film-scenery.ts";
import type { Picture } from "./engine/picture.ts";

type Pencil = OffscreenCanvasRenderingContext2D;

export type View = {
  /** Clockwise, in degrees. */
  readonly turn?: number;
  readonly zoom?: number;
  /** Parts of the picture's width and height. */
  readonly shift?: { readonly x: number; readonly y: number };
  readonly light?: number;
  /** In pixels. */
  readonly blur?: number;
};

/** What lies under the camera, as it shows in a portrait picture of 1080 × 1920, or in one on its side. */
export function takePicture(draw: (pencil: Pencil) => void, view: View = {}): Picture {
  const { turn = 0, zoom = 1, shift = { x: 0, y: 0 }, light = 1, blur = 0 } = view;
  const isOnItsSide = Math.abs(turn % 180) === 90;
  const [width, height] = isOnItsSide ? [filmSize.height, filmSize.width] : [filmSize.width, filmSize.height];
  const scene = new OffscreenCanvas(filmSize.width, filmSize.height);
  draw(scene.getContext("2d")!);
  const pencil = new OffscreenCanvas(width, height).getContext("2d", { alpha: false, willReadFrequently: true })!;
  pencil.fillStyle = "#6b4a2f";
  pencil.fillRect(0, 0, width, height);
  pencil.filter = `brightness(${light}) blur(${blur}px)`;
  pencil.translate(width * (0.5 + shift.x), height * (0.5 + shift.y));
  pencil.rotate((turn * Math.PI) / 180);
  pencil.scale(zoom, zoom);
  pencil.drawImage(scene, -filmSize.width / 2, -filmSize.height / 2);
  return { width, height, pixels: new Uint8Array(pencil.getImageData(0, 0, width, height).data.buffer) };
}

/** What the simulated camera sees. */
export function filmPicture(film: CameraFilm, view?: View, seconds = 10) {
  return takePicture((pencil) => cameraFilms[film].draw(pencil, seconds), view);
}

/** Fills the picture and is cut at its edges. */
export function drawPhoto(pencil: Pencil, photo: ImageBitmap) {
  const scale = Math.max(filmSize.width / photo.width, filmSize.height / photo.height);
  const [width, height] = [photo.width * scale, photo.height * scale];
  pencil.drawImage(photo, (filmSize.width - width) / 2, (filmSize.height - height) / 2, width, height);
}
