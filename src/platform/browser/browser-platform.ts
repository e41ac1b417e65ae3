import { MethodChannels } from "../channels.ts";
import type { Platform } from "../platform.ts";
import { BrowserAudioSession } from "./sound/browser-audio-session.ts";
import { BrowserConnectivity } from "./browser-connectivity.ts";
import { BrowserDevice } from "./browser-device.ts";
import { BrowserLinks } from "./browser-links.ts";
import { BrowserMonitorKit } from "./browser-monitor-kit.ts";
import { BrowserMotionSensors } from "./motion/browser-motion-sensors.ts";
import { BrowserPermissions } from "./browser-permissions.ts";
import { browserHeadings, browserPositions } from "./motion/browser-positioning.ts";
import { BrowserSoundEffects } from "./sound/browser-sound-effects.ts";
import { BrowserSpeech, browserSpeechEngines } from "./sound/browser-speech.ts";
import { browserScreenReader } from "./browser-screen-reader.ts";
import { BrowserSystem } from "./browser-system.ts";
import { BrowserCameras } from "./camera/browser-cameras.ts";
import { browserCameraMedia } from "./camera/camera-media.ts";
import { BrowserDatabases } from "./database/browser-databases.ts";
import { EncryptedStore } from "./stores/encrypted-store.ts";
import { provideHaptics } from "./haptics-channel.ts";
import { LocalStoragePreferences } from "./stores/local-storage-preferences.ts";
import { provideMapChannel } from "./motion/map-channel.ts";
import { AacEncoder } from "./microphone/aac-encoder.ts";
import { provideAudioConverter } from "./microphone/audio-converter-channel.ts";
import { BrowserMicrophone } from "./microphone/browser-microphone.ts";
import { CapturedSound } from "./microphone/captured-sound.ts";
import { PrivateFiles } from "./stores/private-files.ts";
import { provideSpeechEngine } from "./sound/speech-engine-channel.ts";
import { provideSystemSounds } from "./sound/system-sound-channel.ts";
import { WebAssets } from "./web-assets.ts";

export type BrowserPlatform = Platform & { readonly channels: MethodChannels; readonly microphone: BrowserMicrophone };

const aacEncoder = new AacEncoder();

/** A phone made of what a browser has. What it lacks stays unanswered on its channel, and the app copes. */
export async function createBrowserPlatform(storageName = "app"): Promise<BrowserPlatform> {
  const channels = new MethodChannels();
  const assets = new WebAssets(import.meta.env.BASE_URL);
  const soundEffects = new BrowserSoundEffects(assets);
  provideMapChannel(channels, browserPositions, browserHeadings);
  if ("speechSynthesis" in globalThis) provideSpeechEngine(channels, new BrowserSpeech(), browserSpeechEngines);
  provideSystemSounds(channels, soundEffects);
  provideHaptics(channels);
  const files = await PrivateFiles.open(storageName);
  provideAudioConverter(channels, files, aacEncoder);
  return {
    channels,
    system: new BrowserSystem(),
    device: new BrowserDevice(),
    connectivity: new BrowserConnectivity(),
    fetch: (input, init) => fetch(input, init),
    permissions: new BrowserPermissions(),
    openPreferences: async () => new LocalStoragePreferences(localStorage, storageName),
    secureStore: new EncryptedStore(storageName),
    files,
    databases: new BrowserDatabases(storageName),
    assets,
    audioSession: new BrowserAudioSession(),
    soundEffects,
    microphone: new BrowserMicrophone(new CapturedSound(), aacEncoder, files),
    cameras: new BrowserCameras(browserCameraMedia, channels, files),
    motionSensors: new BrowserMotionSensors(),
    screenReader: browserScreenReader(),
    monitorKit: new BrowserMonitorKit(),
    sharedMedia: { initial: async () => [], onShared: () => () => {}, reset: async () => {} },
    links: new BrowserLinks(),
  };
}
