import {
  distanceIntervals,
  mapStyleTypes,
  mapTrackingModes,
  shakeBroadcastModes,
  type MapStyleType,
  type MapTrackingMode,
  type NavigationConfig,
  type ShakeBroadcastMode,
} from "../../core/configuration/navigation-config.ts";

export type SettingsChoice = { readonly value: string | number; readonly title: string; readonly description?: string };
export type ChoicePage = {
  readonly title: string;
  readonly note?: string;
  /** The setting that is chosen. */
  readonly field: keyof NavigationConfig;
  readonly choices: readonly SettingsChoice[];
};

const mapStyleNotes: Readonly<Record<MapStyleType, string>> = {
  standard: "标准彩色地图",
  satellite: "卫星影像图",
  night: "深色模式，适合夜间使用",
  bus: "突出显示公交线路",
};
const trackingNotes: Readonly<Record<MapTrackingMode, string>> = {
  headingUp: "箭头始终指向屏幕上方，地图随行走方向旋转",
  northUp: "地图固定北向上，箭头指示行走方向",
};

/** The pages on which one value is picked from a list. */
const choicePages = {
  DistanceIntervalSettingsScreen: {
    title: "播报距离",
    note: "每行走一定距离播报一次导航指引",
    field: "distanceInterval",
    choices: distanceIntervals.map((metres) => ({ value: metres, title: `${metres}米` })),
  },
  ShakeBroadcastSettingsScreen: {
    title: "摇一摇",
    field: "shakeBroadcastMode",
    choices: (Object.keys(shakeBroadcastModes) as ShakeBroadcastMode[]).map((mode) => ({
      value: mode,
      title: shakeBroadcastModes[mode],
    })),
  },
  MapStyleSettingsScreen: {
    title: "地图图层",
    note: "选择首页和地点详情地图的显示风格",
    field: "mapStyleType",
    choices: (Object.keys(mapStyleTypes) as MapStyleType[]).map((type) => ({
      value: type,
      title: mapStyleTypes[type].label,
      description: mapStyleNotes[type],
    })),
  },
  MapTrackingSettingsScreen: {
    title: "导航视角",
    note: "选择导航时地图的显示方式",
    field: "mapTrackingMode",
    choices: (Object.keys(mapTrackingModes) as MapTrackingMode[]).map((mode) => ({
      value: mode,
      title: mapTrackingModes[mode],
      description: trackingNotes[mode],
    })),
  },
} as const satisfies Readonly<Record<string, ChoicePage>>;
export type ChoicePageName = keyof typeof choicePages;
export const choicePage = (name: ChoicePageName): ChoicePage => choicePages[name];
