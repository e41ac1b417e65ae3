import { rgbaToI420 } from "../../frames/i420.ts";
import { pause } from "../../waiting/pause.ts";
import { cameraFilms, selfie, type CameraFilm, type Film } from "./camera-films.ts";
import { filmSize } from "./film-scenery.ts";
import type { TableView } from "./sheet-on-table.ts";

/** `light`: 1 is as the eye sees it. */
export type FilmLook = {
  readonly film: CameraFilm | "selfie";
  readonly isFrozen: boolean;
  readonly zoom: number;
  readonly light: number;
  readonly table: TableView;
};
export type FilmOrder = { readonly look: FilmLook; readonly screen?: WritableStream<VideoFrame> };

const millisecondsPerFrame = 1000 / 30;
const { width, height } = filmSize;
const colorSpace = { matrix: "smpte170m", primaries: "smpte170m", transfer: "smpte170m", fullRange: true } as const;
const g = new OffscreenCanvas(width, height).getContext("2d", { alpha: false, willReadFrequently: true })!;

let look: FilmLook | undefined;
let began = 0;
let showing = 0;

addEventListener("message", ({ data }: MessageEvent<FilmOrder>) => {
  if (data.look.film !== look?.film || data.screen) began = performance.now();
  look = data.look;
  if (data.screen) show(data.screen.getWriter(), ++showing).catch(() => {}); // the track was stopped
});

/** The film goes on until its track is stopped or another one begins. */
async function show(screen: WritableStreamDefaultWriter<VideoFrame>, turn: number) {
  let shown = "";
  let picture = new Uint8Array();
  for (let due = performance.now(); turn === showing; due = Math.max(due + millisecondsPerFrame, performance.now())) {
    await pause(due - performance.now());
    if (look!.isFrozen) continue;
    const seconds = (performance.now() - began) / 1000;
    const film = look!.film === "selfie" ? selfie : cameraFilms[look!.film];
    const wanted = JSON.stringify([look, film.picture(seconds)]);
    if (wanted !== shown) {
      draw(film, seconds, look!);
      picture = new Uint8Array(rgbaToI420(g.getImageData(0, 0, width, height).data, filmSize).buffer);
      shown = wanted;
    }
    const timestamp = Math.round(performance.now() * 1000);
    await screen.write(
      new VideoFrame(picture, { format: "I420", codedWidth: width, codedHeight: height, timestamp, colorSpace }),
    );
  }
}

function draw(film: Film, seconds: number, { zoom, light, table }: FilmLook) {
  const lookCloser = () => g.setTransform(zoom, 0, 0, zoom, ((1 - zoom) * width) / 2, ((1 - zoom) * height) / 2);
  lookCloser();
  film.draw(g, seconds, table);
  g.resetTransform();
  // Where lamps shine it is never quite dark.
  const darkness = Math.min(1 - light, film.shine ? 0.8 : 1);
  g.fillStyle = light < 1 ? `rgb(0 0 0 / ${darkness})` : `rgb(255 255 255 / ${Math.min((light - 1) / 4, 0.7)})`;
  g.fillRect(0, 0, width, height);
  lookCloser();
  film.shine?.(g, seconds);
  g.resetTransform();
}
