import { pageRoute } from "../../core/page-route.ts";
import type { UpdateInfo } from "./update-info.ts";

export type VersionIntro = { readonly lines: readonly string[]; readonly onRead: () => void };
export type UpdateOffer = {
  readonly update: UpdateInfo;
  readonly onUpdate: () => Promise<void>;
  readonly onSkip: () => void;
};

/** They stand before the app and are never opened over anything. */
export const versionIntroRoute = pageRoute<VersionIntro>("/version-intro");
export const updateRoute = pageRoute<UpdateOffer>("/update");
