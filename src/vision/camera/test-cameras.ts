import type {
  CameraCharacteristic,
  CameraDescription,
  CameraFrames,
  CameraRange,
  Cameras,
  CaptureRequestOptions,
  FlashMode,
  LensDirection,
  OpenCamera,
} from "../../platform/camera.ts";
import { cameraChannels } from "../../platform/camera.ts";
import { MethodChannels, PlatformError } from "../../platform/channels.ts";
import { Listeners } from "../../platform/listeners.ts";
import { ShownPart } from "../../core/shown.ts";
import { CameraService } from "./camera-service.ts";

/** A camera's hardware whose every answer can be held back, and refused. */
export class TestCameras implements Cameras {
  readonly channels = new MethodChannels();
  /** The cameras whose light is on. */
  readonly lit: LensDirection[] = [];
  mostLit = 0;
  openings = 0;
  /** How many of the next openings are refused, and how. */
  refusals = 0;
  refusal = "NotReadableError";
  zoom: CameraRange = { min: 1, max: 4 };
  characteristics: Partial<Record<CameraCharacteristic, unknown>> = {};
  exposureOffsets?: CameraRange;
  exposureInfo: object = {};
  readonly settings: (CaptureRequestOptions | string)[] = [];
  readonly lost = new Listeners<void>();
  readonly silence = new Listeners<void>();
  readonly frames: CameraFrames = {
    onFrame: () => () => {},
    connect: () => new MessageChannel().port1,
    keep: async () => undefined,
    toJpeg: async () => "",
    onSilence: this.silence.add,
  };
  private isHeld = false;
  private held: (() => void)[] = [];

  constructor(private readonly lenses: readonly LensDirection[] = ["back", "front"]) {
    const { channels } = this;
    channels.provide(cameraChannels.options, { takePictureWithOptions: () => this.answer("/photo.jpg") });
    channels.provide(cameraChannels.lowLight, { getExposureInfo: () => this.exposureInfo });
  }

  /** From now on each call waits for `letOneThrough`. */
  hold() {
    this.isHeld = true;
  }
  letOneThrough() {
    this.held.shift()?.();
  }
  letAllThrough() {
    this.isHeld = false;
    for (const go of this.held.splice(0)) go();
  }

  private async answer<T>(value: T): Promise<T> {
    if (this.isHeld) await new Promise<void>((resolve) => this.held.push(resolve));
    return value;
  }

  available() {
    return this.answer(
      this.lenses.map((lensDirection): CameraDescription => ({
        name: lensDirection,
        lensDirection,
        sensorOrientation: 0,
      })),
    );
  }

  async open({ lensDirection }: CameraDescription): Promise<OpenCamera> {
    this.openings++;
    await this.answer(undefined);
    if (this.refusals > 0) {
      this.refusals--;
      throw new PlatformError(this.refusal, "refused");
    }
    this.lit.push(lensDirection);
    this.mostLit = Math.max(this.mostLit, this.lit.length);
    const set = (setting: CaptureRequestOptions | string) => {
      this.settings.push(setting);
      return this.answer(undefined);
    };
    return {
      previewSize: { width: 1920, height: 1080 },
      deviceOrientation: "portraitUp",
      onLost: this.lost.add,
      showIn: () => () => {},
      zoomRange: () => this.answer(this.zoom),
      setZoomLevel: (level) => set(`zoom ${level}`),
      exposureOffsetRange: () => this.answer(this.exposureOffsets),
      setExposureOffset: async (offset) => {
        await set(`offset ${offset}`);
        return offset;
      },
      setAutoExposure: () => set("auto exposure"),
      setAutoFocus: async () => {},
      setFlashMode: (mode: FlashMode) => set(`flash ${mode}`),
      lockCaptureOrientation: () => this.answer(undefined),
      close: async () => void this.lit.splice(this.lit.indexOf(lensDirection), 1),
      native: { characteristic: (key) => this.answer(this.characteristics[key]), addCaptureRequestOptions: set },
    };
  }
}

/** A service on such hardware, in an app that can be left. */
export function createTestCamera(hardware = new TestCameras()) {
  const app = new ShownPart();
  app.set(true);
  const platform = { cameras: hardware, channels: hardware.channels } as unknown as ConstructorParameters<
    typeof CameraService
  >[0];
  return { hardware, camera: new CameraService(platform, app), app };
}
