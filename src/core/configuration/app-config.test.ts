import { expect, test } from "vitest";
import { appConfigFromJson, appConfigToJson, defaultAppConfig } from "./app-config.ts";

test.each<[name: string, json: object, reads: object]>([
  [
    "place types of an older table are dropped",
    { navigation: { poiTypeVersion: 2, poiBroadcastTypes: ["050000"] } },
    { navigation: { poiBroadcastTypes: [], poiTypeFilterMode: "all", poiTypeVersion: 3 } },
  ],
  [
    "a list without a mode is a whitelist",
    { navigation: { poiTypeVersion: 3, poiBroadcastTypes: ["050000"] } },
    { navigation: { poiBroadcastTypes: ["050000"], poiTypeFilterMode: "whitelist" } },
  ],
  [
    "an angle of 0 once meant no alert",
    { navigation: { deviationAngle: 0 } },
    { navigation: { enableDeviationAlert: false, deviationAngle: 45 } },
  ],
  [
    "numbers in texts, clamped",
    { navigation: { speechRate: "3" }, voice: { rate: 1.5 } },
    { navigation: { speechRate: 2 }, voice: { rate: 1 } },
  ],
  [
    "truth values in texts",
    { navigation: { enableVibration: "TRUE", enablePoiBroadcast: "yes" } },
    { navigation: { enableVibration: true, enablePoiBroadcast: false } },
  ],
  ["the older camera switch", { camera: { eisEnabled: true } }, { camera: { stabilizationMode: "auto" } }],
  [
    "shortcuts by their wire texts",
    { shortcut: { globalShakeAction: "open_chat", recognitionVolumeUpAction: "?" } },
    { shortcut: { globalShakeAction: "openChat", recognitionVolumeUpAction: "none" } },
  ],
  ["the network is never read back", { network: { shortTimeout: 99 } }, { network: { shortTimeout: 5 } }],
  ["a record that is none", { voice: "loud" }, { voice: { rate: 0.7 } }],
])("%s", (_, json, reads) => {
  expect(appConfigFromJson(json)).toMatchObject(reads);
});

test("what is written reads back the same", () => {
  const config = defaultAppConfig();
  expect(appConfigFromJson(JSON.parse(JSON.stringify(appConfigToJson(config))))).toEqual(config);
});
