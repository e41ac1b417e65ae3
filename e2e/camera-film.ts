import { mkdirSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

const folder = fileURLToPath(new URL("../.cache/films/", import.meta.url));

/** For the browser's camera. Each clone has its own: the camera is gone when somebody writes its film anew. */
export function writeCameraFilm(name: string, pictures: readonly Uint8Array[]) {
  mkdirSync(folder, { recursive: true });
  const film = `${folder}${name}.mjpeg`;
  writeFileSync(film, Buffer.concat(pictures));
  return film;
}
