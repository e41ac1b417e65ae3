// What Chromium's cameras can do beyond the standard library's types.
/// <reference types="dom-mediacapture-transform" />

interface SettingRange {
  readonly min: number;
  readonly max: number;
  readonly step?: number;
}

interface MediaTrackCapabilities {
  readonly zoom?: SettingRange;
  readonly torch?: boolean;
  readonly iso?: SettingRange;
  /** In units of 100 microseconds. */
  readonly exposureTime?: SettingRange;
  readonly exposureCompensation?: SettingRange;
  readonly exposureMode?: string[];
  readonly focusMode?: string[];
}

interface CameraSettings {
  zoom?: number;
  torch?: boolean;
  iso?: number;
  exposureTime?: number;
  exposureCompensation?: number;
  exposureMode?: string;
  focusMode?: string;
}

interface MediaTrackSettings extends CameraSettings {}

interface MediaTrackConstraintSet extends Omit<CameraSettings, "zoom"> {
  resizeMode?: string;
  zoom?: boolean | number;
}

interface VideoFrame {
  /** Clockwise, in degrees, until the picture is upright. Its bytes are not turned. */
  readonly rotation?: number;
}

interface VideoFrameBufferInit {
  rotation?: number;
  transfer?: ArrayBuffer[];
}
