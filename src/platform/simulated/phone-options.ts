import type { SharedSample } from "./shared-samples.ts";
import type { LoginSdkBehaviour } from "./simulated-login-sdk.ts";

/** What stands in the page's address because it matters while the app starts. */
export type PhoneOptions = {
  /** Milliseconds until the map SDK answers. */
  mapStart: number;
  isOnline: boolean;
  /** Who made the phone: some things differ from brand to brand. */
  maker: string;
  speechEngine: SpeechEngineBehaviour;
  loginSdk: LoginSdkBehaviour;
  /** A test account that has been through the way in. */
  user: string | null;
  /** The link that starts the app. */
  link: string | null;
  /** The entry of the launcher's menu that starts the app, by its name. */
  quickAction: string | null;
  /** What another app shares to start this one. */
  share: readonly SharedSample[];
};

/** How the engine treats the next calls: "silent" never answers when it is set up, and takes texts without reporting an end. */
export type SpeechEngineBehaviour = "works" | "refuses" | "fails" | "silent";

export function phoneOptionsFrom(address: URLSearchParams): PhoneOptions {
  return {
    mapStart: Number(address.get("mapStart") ?? 50),
    maker: address.get("maker") ?? "Xiaomi",
    isOnline: address.get("online") !== "false",
    speechEngine: (address.get("speechEngine") as SpeechEngineBehaviour | null) ?? "works",
    loginSdk: (address.get("loginSdk") as LoginSdkBehaviour | null) ?? "success",
    user: address.get("user"),
    link: address.get("link"),
    quickAction: address.get("quickAction"),
    share: (address.get("share")?.split(",") ?? []) as SharedSample[],
  };
}
