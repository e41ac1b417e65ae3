import { pageRoute } from "../../../core/page-route.ts";

/** The choice of the app's voice. */
export const voiceSettingsRoute = pageRoute("/voice-settings");
