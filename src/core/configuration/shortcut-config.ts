import { SafeJsonParser, type JsonMap } from "./safe-json-parser.ts";

/** What a shake of the phone does, in the order in which the choices are offered. */
export const shakeActions = {
  none: { wire: "none", label: "A00226" },
  pauseReading: { wire: "pause_reading", label: "A00227" },
  openPhotoRecognition: { wire: "open_photo_recognition", label: "A00228" },
  openAutoExplore: { wire: "open_auto_explore", label: "A00229" },
  openManualExplore: { wire: "open_manual_explore", label: "A00230" },
  openDocumentScan: { wire: "open_document_scan", label: "A00231" },
  openRealtimeText: { wire: "open_realtime_text", label: "A00232" },
  openChat: { wire: "open_chat", label: "A00233" },
  openNavigation: { wire: "open_navigation", label: "A00251" },
  openPhotoAlbum: { wire: "open_photo_album", label: "A00246" },
  openCardScanner: { wire: "open_card_scanner", label: "A00247" },
} as const;
export type ShakeActionSetting = keyof typeof shakeActions;

/** What a volume key does on the recognition screen, in the order in which the choices are offered. */
export const volumeKeyActions = {
  capturePhotoRecognition: { wire: "capture_photo_recognition", label: "A00239" },
  nextRecognitionType: { wire: "next_recognition_type", label: "A00240" },
  previousRecognitionType: { wire: "previous_recognition_type", label: "A00241" },
  pauseReading: { wire: "pause_reading", label: "A00227" },
  none: { wire: "none", label: "A00226" },
} as const;
export type VolumeKeyActionSetting = keyof typeof volumeKeyActions;

export type ShortcutConfig = {
  readonly globalShakeAction: ShakeActionSetting;
  readonly recognitionVolumeUpAction: VolumeKeyActionSetting;
  readonly recognitionVolumeDownAction: VolumeKeyActionSetting;
};

export const defaultShortcutConfig: ShortcutConfig = {
  globalShakeAction: "none",
  recognitionVolumeUpAction: "none",
  recognitionVolumeDownAction: "none",
};

function parseAction<T extends string>(actions: Record<T, { wire: string }>, map: JsonMap, key: string): T | "none" {
  const wire = SafeJsonParser.parseString(map, key, "none");
  return (Object.keys(actions) as T[]).find((action) => actions[action].wire === wire) ?? "none";
}

export function shortcutConfigFromJson(map: JsonMap): ShortcutConfig {
  return {
    globalShakeAction: parseAction(shakeActions, map, "globalShakeAction"),
    recognitionVolumeUpAction: parseAction(volumeKeyActions, map, "recognitionVolumeUpAction"),
    recognitionVolumeDownAction: parseAction(volumeKeyActions, map, "recognitionVolumeDownAction"),
  };
}

export const shortcutConfigToJson = (config: ShortcutConfig) => ({
  globalShakeAction: shakeActions[config.globalShakeAction].wire,
  recognitionVolumeUpAction: volumeKeyActions[config.recognitionVolumeUpAction].wire,
  recognitionVolumeDownAction: volumeKeyActions[config.recognitionVolumeDownAction].wire,
});

export const printShortcutConfig = (config: ShortcutConfig) =>
  `ShortcutConfig(globalShakeAction: ShakeActionSetting.${config.globalShakeAction}, recognitionVolumeUpAction: VolumeKeyActionSetting.${config.recognitionVolumeUpAction}, recognitionVolumeDownAction: VolumeKeyActionSetting.${config.recognitionVolumeDownAction})`;
