import { browserCameraMedia, type CameraMedia } from "../browser/camera/camera-media.ts";
import { cameraAccessDenied, type CameraDescription, type CameraOptions } from "../camera.ts";
import { PlatformError } from "../channels.ts";
import type { Permissions } from "../phone/permissions.ts";
import type { CameraFilm } from "./camera/camera-films.ts";
import { FilmTrack } from "./camera/film-track.ts";
import { firstTableView } from "./camera/sheet-on-table.ts";

const lenses: readonly CameraDescription[] = [
  { name: "simulated-back", lensDirection: "back", sensorOrientation: 0 },
  { name: "simulated-front", lensDirection: "front", sensorOrientation: 0 },
];

/** Shows films as the phone's cameras, or ("camera") passes on the desk's own webcam. */
export class SimulatedCamera implements CameraMedia {
  private shown: CameraFilm | "camera" = "room";
  private tableView = firstTableView;
  private isUnplugged = false;
  private worker?: Worker;
  private stream?: MediaStream;
  private opened?: FilmTrack;
  private back?: FilmTrack | undefined;

  constructor(private readonly permissions: Permissions) {}

  get film() {
    return this.shown;
  }
  set film(film) {
    const isSameCamera = (film === "camera") === (this.shown === "camera");
    this.shown = film;
    if (!isSameCamera) this.stop();
    else this.changeFilm();
  }

  get table() {
    return this.tableView;
  }
  set table(view) {
    this.tableView = view;
    this.changeFilm();
  }

  private changeFilm() {
    if (this.shown !== "camera") this.back?.change(this.shown, this.tableView);
  }

  /** The cameras are gone, and back after a while. */
  unplug(milliseconds = 2000) {
    this.isUnplugged = true;
    this.stop();
    setTimeout(() => (this.isUnplugged = false), milliseconds);
  }

  /** The open camera hangs, until it is opened anew. */
  freeze() {
    this.opened?.freeze();
  }

  private stop() {
    for (const track of this.stream?.getTracks() ?? []) track.stop();
  }

  async available() {
    if (this.isUnplugged) return [];
    return this.shown === "camera" ? browserCameraMedia.available() : lenses;
  }

  async open(camera: CameraDescription, options: CameraOptions) {
    const permission = await this.permissions.request("camera");
    if (permission !== "granted") throw new PlatformError(cameraAccessDenied, "Permission denied");
    if (this.isUnplugged) throw new PlatformError("NotFoundError", "Requested device not found");
    this.stream = this.shown === "camera" ? await browserCameraMedia.open(camera, options) : this.openFilm(camera);
    return this.stream;
  }

  private openFilm({ lensDirection }: CameraDescription) {
    this.worker ??= new Worker(new URL("./camera/film.worker.ts", import.meta.url), { type: "module" });
    const shown = lensDirection === "front" ? "selfie" : (this.shown as CameraFilm);
    const film = new FilmTrack(this.worker, shown, this.tableView);
    this.opened = film;
    this.back = lensDirection === "back" ? film : undefined;
    return new MediaStream([film.track]);
  }
}
