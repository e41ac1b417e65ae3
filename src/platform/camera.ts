import type { FrameMeasure, FrameMeasures } from "./frames/frame-measures.ts";

/** In milliseconds: a camera whose part has taken so long won't do it any more. */
export const cameraLimits = { firstPicture: 15_000, still: 6000, setting: 8000, compression: 20_000, photo: 30_000 };

export type LensDirection = "back" | "front" | "external";
export type DeviceOrientation = "portraitUp" | "landscapeLeft" | "portraitDown" | "landscapeRight";
export type FlashMode = "off" | "auto" | "always" | "torch";
export type PictureSize = { readonly width: number; readonly height: number };
export type CameraRange = { readonly min: number; readonly max: number };

export type CameraDescription = {
  readonly name: string;
  readonly lensDirection: LensDirection;
  /** How far its pictures are turned clockwise to stand upright. 0 where the layer turns them itself. */
  readonly sensorOrientation: number;
};

export type CameraOptions = {
  readonly resolution: "veryHigh";
  readonly framesPerSecond: number;
  readonly audio: boolean;
  readonly frameFormat: "nv21";
};

/**
 * The phone's cameras. Whatever a camera sees reaches the app upright and in portrait: a landscape picture is cropped,
 * frames, preview and photos alike.
 */
export interface Cameras {
  available(): Promise<readonly CameraDescription[]>;
  /** Its light goes on. */
  open(camera: CameraDescription, options: CameraOptions): Promise<OpenCamera>;
  /** What the camera sees that is open, whichever that is. */
  readonly frames: CameraFrames;
}

/** The pictures stay in the camera's worker: the page hears of them, and engines in workers of their own pull them. */
export interface CameraFrames {
  /** Hears of each frame, with the measures that were asked for. */
  onFrame(listener: FrameListener, measures?: readonly FrameMeasure[]): () => void;
  /** For a `FramePull` in an engine's worker. It stays good when the camera is closed and opened again. */
  connect(): MessagePort;
  /** Keeps a frame readable until it is given back by what this answers; nothing when it had gone already. */
  keep(id: number): Promise<(() => void) | undefined>;
  /** A kept frame as "data:image/jpeg;base64,…", upright and in its own size. */
  toJpeg(id: number): Promise<string>;
  /** Hears that somebody wants frames of an open camera, and that none have come for seconds. */
  onSilence(listener: () => void): () => void;
}

export type FrameExposure = {
  /** The f-number. */
  readonly lensAperture?: number;
  /** In nanoseconds. */
  readonly sensorExposureTime?: number;
  /** ISO. */
  readonly sensorSensitivity?: number;
};

/** What the page knows of a frame. */
export type CameraFrame = FrameExposure & {
  readonly id: number;
  /** When the camera showed it, in milliseconds since the epoch. */
  readonly time: number;
  /** Upright. */
  readonly width: number;
  readonly height: number;
  readonly measures: FrameMeasures;
};

export type FrameListener = (frame: CameraFrame) => void;

export interface OpenCamera {
  /** The long side first, though the picture is upright. */
  readonly previewSize: PictureSize | undefined;
  readonly deviceOrientation: DeviceOrientation;
  /** Hears that the camera has gone by itself: unplugged, taken away, stopped. */
  onLost(listener: () => void): () => void;
  /** Returns the way to take the live picture out again. */
  showIn(video: HTMLVideoElement): () => void;
  /** How far it zooms; 1 is the ordinary picture. */
  zoomRange(): Promise<CameraRange>;
  /** Takes the nearest level that it has. */
  setZoomLevel(level: number): Promise<void>;
  exposureOffsetRange(): Promise<CameraRange | undefined>;
  /** In EV; answers what was really applied. */
  setExposureOffset(offset: number): Promise<number>;
  /** Also lifts a light sensitivity and an exposure time that were set by hand. */
  setAutoExposure(): Promise<void>;
  setAutoFocus(): Promise<void>;
  setFlashMode(mode: FlashMode): Promise<void>;
  lockCaptureOrientation(orientation: DeviceOrientation): Promise<void>;
  /** Its light goes out. Never fails. */
  close(): Promise<void>;
  /** Absent where a platform has none of it. */
  readonly native?: NativeCamera;
}

export type CameraCharacteristic =
  | "controlAvailableVideoStabilizationModes"
  /** In nanoseconds. */
  | "sensorInfoExposureTimeRange"
  | "sensorInfoSensitivityRange";

export type CaptureRequestOptions = {
  /** 0 switches automatic exposure off. */
  readonly controlAeMode?: 0;
  /** 0 off, 1 on, 2 the preview, too. */
  readonly controlVideoStabilizationMode?: 0 | 1 | 2;
  readonly sensorExposureTime?: number;
  readonly sensorSensitivity?: number;
};

/** The camera's own settings, by their native names. Failures are `PlatformError`s. */
export interface NativeCamera {
  characteristic(key: CameraCharacteristic): Promise<unknown>;
  addCaptureRequestOptions(options: CaptureRequestOptions): Promise<void>;
}

/** Calls and events of the camera that is open. */
export const cameraChannels = {
  /** "takePictureWithOptions": the path of the photo. */
  options: "kestrova/camera/options",
  /** "getExposureInfo": of the latest frame. */
  lowLight: "kestrova/camera/low_light",
} as const;

export type PhotoArguments = {
  /** Width by height of the preview, long side first. */
  readonly previewAspectRatio: number | null;
  readonly quality: number;
  /** The bounds hold for the long side first, too. */
  readonly maxWidth: number | null;
  readonly maxHeight: number | null;
  readonly supersampling: boolean;
  readonly cropToPreviewAspectRatio: boolean;
};

/** The error code when the person has not allowed the camera. */
export const cameraAccessDenied = "CameraAccessDenied";
