import type { FilmLook, FilmOrder } from "./film.worker.ts";
import type { TableView } from "./sheet-on-table.ts";

const abilities: MediaTrackCapabilities = {
  zoom: { min: 1, max: 8, step: 0.1 },
  iso: { min: 50, max: 3200, step: 1 },
  exposureTime: { min: 1, max: 1000, step: 1 },
  exposureCompensation: { min: -2, max: 2, step: 0.5 },
  exposureMode: ["continuous", "manual"],
  focusMode: ["continuous"],
};
const automatic = { iso: 100, exposureTime: 100 };

/** A film as the track of a phone's camera, with the settings that such a track has. */
export class FilmTrack {
  readonly track: MediaStreamTrack;
  private settings: CameraSettings = {};
  private isFrozen = false;

  constructor(
    private readonly worker: Worker,
    private film: FilmLook["film"],
    private table: TableView,
  ) {
    const generator = new MediaStreamTrackGenerator({ kind: "video" });
    const ownSettings = generator.getSettings.bind(generator);
    this.track = Object.assign(generator, {
      getCapabilities: () => ({ ...abilities, torch: film !== "selfie" }),
      getSettings: () => ({ ...ownSettings(), ...automatic, ...this.settings }),
      applyConstraints: async ({ advanced: [settings] }: { advanced: [CameraSettings] }) => {
        this.settings = settings;
        this.order({ look: this.look });
      },
    });
    this.order({ look: this.look, screen: generator.writable }, [generator.writable]);
  }

  change(film: FilmLook["film"], table: TableView) {
    this.film = film;
    this.table = table;
    this.order({ look: this.look });
  }

  /** It stays open, and sends nothing any more. */
  freeze() {
    this.isFrozen = true;
    this.order({ look: this.look });
  }

  private get look(): FilmLook {
    const { zoom = 1, torch, exposureCompensation = 0, iso, exposureTime } = { ...automatic, ...this.settings };
    const exposed = (iso * exposureTime) / (automatic.iso * automatic.exposureTime);
    return {
      film: this.film,
      table: this.table,
      isFrozen: this.isFrozen,
      zoom,
      light: exposed * 2 ** exposureCompensation * (torch ? 1.5 : 1),
    };
  }

  private order(order: FilmOrder, transfer: Transferable[] = []) {
    this.worker.postMessage(order, transfer);
  }
}
