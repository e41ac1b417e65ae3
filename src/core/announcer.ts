/** Says a text through the screen reader. Without one nothing is heard. */
import { serviceKey } from "./service-registry.ts";

export interface Announcer {
  announce(text: string): void;
}

/** There once the app has a screen. */
export const announcerKey = serviceKey<Announcer>("Announcer");
