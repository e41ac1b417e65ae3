import type { UserAgent } from "./user-agent.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { PageOpener } from "../../core/page-route.ts";
import type { Platform } from "../../platform/platform.ts";
import { networkErrorRoute } from "../../ui/network/network-error-route.ts";
import type { PermissionType } from "../../ui/permissions/permission-catalogue.ts";
import { permissionRequestRoute } from "../../ui/permissions/permission-request-route.ts";

/** What the user has to read before they go on. */
export class NoticePages {
  constructor(
    private readonly userAgent: UserAgent,
    private readonly pages: PageOpener,
    private readonly screenReader: Platform["screenReader"],
  ) {}

  /** Ends when the user has come back. */
  async askForMicrophone() {
    const speech = translateKey("A00211", { permission: "麦克风", action: "提问" });
    void this.userAgent.stopAll();
    // The page goes on from there.
    if (!this.screenReader.isOn) this.userAgent.speakText(speech, true);
    await this.askFor("microphone");
  }

  /** The page itself says what is missing. Ends when the user has come back. */
  async askFor(permission: PermissionType, reason?: string) {
    const overrides = reason ? { [permission]: { reason } } : undefined;
    await this.pages.open(permissionRequestRoute, { permissions: [permission], ...(overrides && { overrides }) });
  }

  /** After what has come of an answer. Ends when the user has come back. */
  async tellFailure(message: string) {
    const closed = this.pages.open(networkErrorRoute, message);
    // Only now: the page has cut the answer off, not the user, who hears the rest of it on their return.
    if (this.screenReader.isOn) void this.userAgent.stopAll();
    await closed;
  }
}
