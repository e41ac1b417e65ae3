import {
  cameraLimits,
  type CameraCharacteristic,
  type CameraRange,
  type CaptureRequestOptions,
  type FlashMode,
  type FrameExposure,
  type NativeCamera,
  type OpenCamera,
  type PictureSize,
} from "../../camera.ts";
import { PlatformError } from "../../channels.ts";
import { Listeners } from "../../listeners.ts";
import { withTimeLimit } from "../../waiting/time-limit.ts";
import { stopTracks } from "./camera-media.ts";
import { portraitSize } from "../../frames/portrait-crop.ts";
import { clamp } from "../../numbers/clamp.ts";
import { InTurn } from "../../waiting/in-turn.ts";

/** No browser tells the lens's opening: most phones' main cameras have about this one. */
const usualAperture = 1.8;
const nanosecondsPerTimeUnit = 100_000;

const within = ({ min, max }: CameraRange, value: number) => clamp(value, min, max);

/** One camera's track, with its settings as constraints. */
export class BrowserCamera implements OpenCamera, NativeCamera {
  readonly deviceOrientation = "portraitUp";
  readonly native = this;
  readonly track: MediaStreamVideoTrack;
  private readonly lost = new Listeners<void>();
  private readonly watch: ReturnType<typeof setInterval>;
  private settings: CameraSettings = {};
  private readonly changes = new InTurn();
  private flashMode: FlashMode = "auto";
  private imageCapture?: ImageCapture;

  static async open(stream: MediaStream, aperture: number | undefined, closed: () => void) {
    try {
      const size = await withTimeLimit(shownSize(stream), cameraLimits.firstPicture, "The camera");
      return new BrowserCamera(stream, closed, size, aperture);
    } catch (error) {
      stopTracks(stream);
      throw error;
    }
  }

  private constructor(
    private readonly stream: MediaStream,
    private readonly closed: () => void,
    private readonly shown: PictureSize,
    private readonly aperture = usualAperture,
  ) {
    this.track = stream.getVideoTracks()[0]!;
    // A track that the page itself stops says nothing.
    this.watch = setInterval(() => this.track.readyState === "ended" && this.lose(), 500);
    this.track.onended = () => this.lose();
  }

  private lose() {
    clearInterval(this.watch);
    this.track.onended = null;
    this.lost.tell();
  }

  get previewSize() {
    const { width, height } = portraitSize(this.shown);
    return { width: Math.max(width, height), height: Math.min(width, height) };
  }

  private get capabilities(): MediaTrackCapabilities {
    return this.track.getCapabilities?.() ?? {};
  }

  readonly onLost = this.lost.add;

  showIn(video: HTMLVideoElement) {
    video.srcObject = this.stream;
    video.play().catch(() => {}); // taken out again before it began
    return () => {
      if (video.srcObject === this.stream) video.srcObject = null;
    };
  }

  async close() {
    clearInterval(this.watch);
    this.track.onended = null;
    stopTracks(this.stream);
    this.closed();
  }

  /** One after another, and always all settings: the track forgets what a call leaves out. */
  private apply(change: (settings: CameraSettings) => CameraSettings) {
    return this.changes.do(async () => {
      const settings = change(this.settings);
      if (settings === this.settings) return;
      await withTimeLimit(
        this.track.applyConstraints({ advanced: [settings] }),
        cameraLimits.setting,
        "The camera's setting",
      );
      this.settings = settings;
    });
  }

  /** Webcams count from any number: their smallest zoom is the ordinary picture. */
  private get zoomUnit() {
    return Math.max(1, this.capabilities.zoom?.min ?? 1);
  }

  async zoomRange() {
    const { zoom } = this.capabilities;
    return zoom ? { min: zoom.min / this.zoomUnit, max: zoom.max / this.zoomUnit } : { min: 1, max: 1 };
  }

  async setZoomLevel(level: number) {
    const { zoom } = this.capabilities;
    if (zoom) await this.apply((settings) => ({ ...settings, zoom: within(zoom, level * this.zoomUnit) }));
  }

  async exposureOffsetRange() {
    return this.capabilities.exposureCompensation;
  }

  async setExposureOffset(offset: number) {
    const range = this.capabilities.exposureCompensation;
    if (!range) throw new PlatformError("setExposureOffsetFailed", "This camera has no exposure compensation");
    const step = range.step || 1;
    const exposureCompensation = within(range, Math.round(offset / step) * step);
    await this.apply((settings) => ({ ...settings, exposureCompensation }));
    return exposureCompensation;
  }

  async setAutoExposure() {
    if (!this.capabilities.exposureMode?.includes("continuous")) return;
    await this.apply(({ iso: _iso, exposureTime: _time, ...others }) => ({ ...others, exposureMode: "continuous" }));
  }

  async setAutoFocus() {
    if (!this.capabilities.focusMode?.includes("continuous")) return;
    await this.apply((settings) => ({ ...settings, focusMode: "continuous" }));
  }

  async setFlashMode(mode: FlashMode) {
    const torch = mode === "torch";
    if (torch && !this.capabilities.torch) throw new PlatformError("setFlashModeFailed", "This camera has no light");
    await this.apply((settings) => (torch === (settings.torch ?? false) ? settings : { ...settings, torch }));
    this.flashMode = mode;
  }

  /** The pictures are upright, however the phone is held. */
  async lockCaptureOrientation() {}

  async characteristic(key: CameraCharacteristic) {
    const { iso, exposureTime } = this.capabilities;
    if (key === "sensorInfoSensitivityRange") return iso && [iso.min, iso.max];
    if (key === "sensorInfoExposureTimeRange") {
      return exposureTime && [exposureTime.min, exposureTime.max].map((time) => time * nanosecondsPerTimeUnit);
    }
    return undefined;
  }

  async addCaptureRequestOptions(options: CaptureRequestOptions) {
    if (options.controlVideoStabilizationMode) {
      throw new PlatformError("unsupported", "This camera has no video stabilization");
    }
    const { iso, exposureTime } = this.capabilities;
    const change: CameraSettings = {};
    if (options.controlAeMode === 0) change.exposureMode = "manual";
    if (options.sensorSensitivity !== undefined && iso) change.iso = within(iso, options.sensorSensitivity);
    if (options.sensorExposureTime !== undefined && exposureTime) {
      change.exposureTime = within(exposureTime, options.sensorExposureTime / nanosecondsPerTimeUnit);
    }
    try {
      await this.apply((settings) => ({ ...settings, ...change }));
    } catch (error) {
      throw new PlatformError((error as Error).name, (error as Error).message);
    }
  }

  /** Of the latest frame; nothing that the camera doesn't tell. */
  exposureInfo() {
    const { iso, exposureTime } = this.track.getSettings();
    const exposureTimeNs = exposureTime && Math.round(exposureTime * nanosecondsPerTimeUnit);
    if (!iso && !exposureTimeNs) return undefined;
    return { ...(iso && { iso }), ...(exposureTimeNs && { exposureTimeNs }), aperture: this.aperture };
  }

  exposure(): FrameExposure {
    const { iso, exposureTimeNs, aperture } = this.exposureInfo() ?? {};
    return {
      ...(aperture && { lensAperture: aperture }),
      ...(iso && { sensorSensitivity: iso }),
      ...(exposureTimeNs && { sensorExposureTime: exposureTimeNs }),
    };
  }

  /** Sharper than its film; nothing where the camera takes no photos. */
  async takePhoto(): Promise<Blob | undefined> {
    if (!("ImageCapture" in globalThis)) return undefined;
    return withTimeLimit(this.captureStill(), cameraLimits.still, "The photo").catch(() => undefined);
  }

  private async captureStill() {
    this.imageCapture ??= new ImageCapture(this.track);
    const { fillLightMode = [] } = await this.imageCapture.getPhotoCapabilities();
    const wanted = ({ always: "flash", auto: "auto", off: "off", torch: "off" } as const)[this.flashMode];
    return this.imageCapture.takePhoto(fillLightMode.includes(wanted) ? { fillLightMode: wanted } : {});
  }
}

/** The size of the upright picture: the track's own settings may tell it before it was turned. */
async function shownSize(stream: MediaStream): Promise<PictureSize> {
  const video = document.createElement("video");
  video.muted = true;
  try {
    await new Promise((resolve, reject) => {
      video.onloadedmetadata = resolve;
      video.onerror = () => reject(new PlatformError("CameraFailed", video.error?.message ?? "No picture"));
      video.srcObject = stream;
    });
    return { width: video.videoWidth, height: video.videoHeight };
  } finally {
    video.srcObject = null;
  }
}
