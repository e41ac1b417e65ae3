import { expect } from "vitest";
import type { Contract } from "./contract.ts";
import { speechContract, speechEnginesContract } from "./speech-contract.ts";

const pressed = (type: "up" | "down") => ({ event: { type, timestamp: expect.any(Number) as number } });

const volumeKeys: Contract = {
  channel: "com.kestrova.app/volume_key_control",
  events: "com.kestrova.app/volume_key_events",
  cases: {
    "a key that the app has taken is told": [
      { call: "setConsumeSystemVolumeKeys", args: { consumeVolumeUp: true, consumeVolumeDown: true }, answers: null },
      { act: ["pressVolumeKey", "up"] },
      pressed("up"),
      { act: ["pressVolumeKey", "down"] },
      pressed("down"),
    ],
  },
};

const screenReader: Contract = {
  channel: "com.kestrova.app/accessibility_service",
  events: "com.kestrova.app/accessibility_service_events",
  cases: {
    "the system's own is told when it is switched": [
      { call: "isTalkBackEnabled", answers: false },
      { call: "isThirdPartyScreenReaderEnabled", answers: false },
      { call: "getEnabledServiceIds", answers: [] },
      { act: ["setScreenReader", true] },
      {
        event: {
          talkBackEnabled: true,
          thirdPartyScreenReaderEnabled: false,
          source: expect.any(String) as string,
          serviceIds: [expect.stringContaining("talkback")],
        },
      },
      { call: "isTalkBackEnabled", answers: true },
      { act: ["setScreenReader", false] },
      { event: expect.objectContaining({ talkBackEnabled: false, serviceIds: [] }) },
    ],
  },
};

const nothing: unknown = expect.toSatisfy((answer) => answer === undefined || answer === null);

const screenReaderFavours: Contract = {
  channel: "accessibility_service",
  cases: {
    "each is answered": [
      { call: "announceScreenChange", args: { text: "已打开设置" }, answers: nothing },
      ...["cleanupUnlabeledElements", "resetVoiceOverFocus", "stopVoiceOver", "silenceAndClearFocus"].map((call) => {
        return { call, answers: nothing };
      }),
    ],
  },
};

const waysIn: Contract = {
  channel: "com.kestrova.app/deep_link",
  cases: {
    "what comes while the app runs is told at once, and isn't kept": [
      { call: "getPendingDeepLink", answers: null },
      { call: "getPendingQuickAction", answers: null },
      { act: ["openLink", "kestrova://text"] },
      { hears: "onDeepLink", with: "kestrova://text" },
      { act: ["openQuickAction", "open_chat"] },
      { hears: "onQuickAction", with: { intentName: "open_chat" } },
      { call: "getPendingDeepLink", answers: null },
    ],
  },
};

const weChat: Contract = {
  channel: "com.kestrova.app/wechat_customer_service",
  cases: {
    "whether it is there": [
      { act: ["setInstalled", "weixin", true] },
      { call: "isWeChatInstalled", answers: true },
      { act: ["setInstalled", "weixin", false] },
      { call: "isWeChatInstalled", answers: false },
      { call: "openCustomerService", args: { appId: "", corpId: "", url: "https://example.org" }, answers: false },
    ],
  },
};

const image = { imageBytes: new Uint8Array([255, 216, 255]), fileName: "kestrova_1.jpg", mimeType: "image/jpeg" };
const imageSaver: Contract = {
  channel: "kestrova/image_saver",
  cases: {
    "a full phone says that it kept nothing": [
      { call: "saveImageToGallery", args: image, answers: { success: true } },
      { act: ["setStorageFull", true] },
      { call: "saveImageToGallery", args: image, answers: { success: false } },
    ],
  },
};

const haptics: Contract = {
  channel: "native_haptics",
  cases: {
    "each kind is felt without a touch": [
      { call: "impactFeedback", args: { style: "heavy" }, answers: nothing },
      { call: "continuousVibration", args: { duration: 40 }, answers: nothing },
      { call: "workingFeedback", answers: nothing },
    ],
  },
};

/** Each channel that both the Android host and the simulated phone answer. */
export const hostContracts: readonly Contract[] = [
  speechContract,
  speechEnginesContract,
  volumeKeys,
  screenReader,
  screenReaderFavours,
  waysIn,
  weChat,
  imageSaver,
  haptics,
];
