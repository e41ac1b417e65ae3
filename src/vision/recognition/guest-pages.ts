import { serviceKey } from "../../core/service-registry.ts";
import type { RecognitionSubPage } from "../modes/recognition-sub-page.ts";

/** The modes whose pages belong to other features. */
export const guestPagesKey = serviceKey<readonly RecognitionSubPage[]>("GuestPages");
