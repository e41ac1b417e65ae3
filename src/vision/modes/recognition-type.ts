import type { TextKey } from "../../core/language/translations.ts";

export type RecognitionType =
  | "imageRecognition"
  | "explore"
  | "autoExplore"
  | "document"
  | "text"
  | "cardScanner"
  | "floorDetection"
  | "visionFloorDetection"
  | "trafficLightDetection";

/** What a page wants of the shared camera. */
type CameraRequirement = {
  /** Whether the user's choice of light holds on the page. */
  readonly showFlash: boolean;
  readonly allowCameraSwitch: boolean;
  readonly requiredLens?: "back";
  readonly usesCamera: boolean;
};

type RecognitionTypeInfo = {
  readonly type: RecognitionType;
  readonly titleKey: TextKey;
  /** The key of the text that explains the page. */
  readonly helpKey: TextKey;
  readonly camera: CameraRequirement;
  /** The type whose entry in the list of modes stands for this one, too. */
  readonly sharedEntry?: RecognitionType;
  readonly showLightButton: boolean;
};

const anyLens: CameraRequirement = { showFlash: true, allowCameraSwitch: true, usesCamera: true };
const backLens: CameraRequirement = {
  showFlash: true,
  allowCameraSwitch: false,
  requiredLens: "back",
  usesCamera: true,
};
const noCamera: CameraRequirement = { showFlash: false, allowCameraSwitch: false, usesCamera: false };

/** In the order of the list of modes. */
export const recognitionTypeInfos: readonly RecognitionTypeInfo[] = [
  { type: "imageRecognition", titleKey: "A00020", helpKey: "A00153", camera: anyLens, showLightButton: true },
  { type: "explore", titleKey: "A00179", helpKey: "A00167", camera: anyLens, showLightButton: true },
  {
    type: "autoExplore",
    titleKey: "A00172",
    helpKey: "A00167",
    camera: anyLens,
    sharedEntry: "explore",
    showLightButton: true,
  },
  { type: "document", titleKey: "A00144", helpKey: "A00154", camera: backLens, showLightButton: true },
  { type: "text", titleKey: "A00145", helpKey: "A00155", camera: backLens, showLightButton: true },
  { type: "cardScanner", titleKey: "A00212", helpKey: "A00213", camera: backLens, showLightButton: true },
  { type: "floorDetection", titleKey: "A00245", helpKey: "A00252", camera: noCamera, showLightButton: false },
  {
    type: "visionFloorDetection",
    titleKey: "A00245",
    helpKey: "A00252",
    camera: noCamera,
    sharedEntry: "floorDetection",
    showLightButton: true,
  },
  {
    type: "trafficLightDetection",
    titleKey: "A00243",
    helpKey: "A00253",
    camera: { ...backLens, showFlash: false },
    showLightButton: true,
  },
];

export const findTypeInfo = (type: RecognitionType) =>
  recognitionTypeInfos.find((info) => info.type === type) ?? recognitionTypeInfos[0]!;

/** The entry in the list of modes that stands for a type. */
export const entryOf = (type: RecognitionType) => findTypeInfo(type).sharedEntry ?? type;

/** What the list of modes offers, of the pages that there are. */
export const listEntries = (pages: readonly RecognitionType[]) =>
  recognitionTypeInfos.filter(({ type, sharedEntry }) => !sharedEntry && pages.includes(type));

export const printRecognitionType = (type: RecognitionType) => `RecognitionType.${type}`;
