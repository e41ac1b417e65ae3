import { firstTableView } from "../../platform/simulated/camera/sheet-on-table.ts";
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
  return takePicture((pencil) => cameraFilms[film].draw(pencil, seconds, firstTableView), view);
}

/** Fills the picture and is cut at its edges. */
export function drawPhoto(pencil: Pencil, photo: ImageBitmap) {
  const scale = Math.max(filmSize.width / photo.width, filmSize.height / photo.height);
  const [width, height] = [photo.width * scale, photo.height * scale];
  pencil.drawImage(photo, (filmSize.width - width) / 2, (filmSize.height - height) / 2, width, height);
}

const leafletText =
  "本品适用于缓解感冒引起的发热、头痛、鼻塞、流涕和咽痛。成人每次一片，每日三次，饭后用温水送服；" +
  "儿童请在医生指导下使用。两次服药之间至少间隔六小时，二十四小时内不得超过四片。连续服用三天后症状没有减轻，" +
  "请停止用药并去医院就诊。服药期间不要饮酒，也不要驾驶车辆或操作机器。对本品过敏的人、严重肝肾功能不全的人禁用。" +
  "孕妇和哺乳期妇女慎用。正在服用其他药品时，请先询问医生或者药师。偶见恶心、出汗和皮疹，停药后可自行消失。" +
  "如果误服过量，请立即联系急救中心。请把药品放在儿童拿不到的地方，避光，密封，在阴凉干燥处保存。";

/** Forty lines of small print, with a short one at the end of each paragraph. */
export const leaflet = Array.from({ length: 40 }, (_, row) => {
  const start = (row * 26) % (leafletText.length - 26);
  return leafletText.slice(start, start + (row % 8 === 7 ? 7 : 26));
});

export function drawLeaflet(pencil: Pencil) {
  pencil.fillStyle = "#fbfaf6";
  pencil.fillRect(0, 0, filmSize.width, filmSize.height);
  pencil.fillStyle = "#111";
  pencil.font = '36px "Noto Sans CJK SC", sans-serif';
  leaflet.forEach((line, row) => pencil.fillText(line, 72, 110 + row * 44));
}
