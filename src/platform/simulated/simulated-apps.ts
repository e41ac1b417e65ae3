import type { AppReview } from "../phone/app-review.ts";
import type { MethodChannels } from "../channels.ts";
import type { Device } from "../phone/device.ts";
import type { Links } from "../phone/links.ts";

/** Other apps that may be on the phone, by the scheme of the addresses that they take. */
export const otherApps = {
  weixin: "微信",
  mimarket: "小米应用商店",
  appmarket: "华为应用市场",
  oppomarket: "OPPO应用商店",
  vivomarket: "vivo应用商店",
} as const;
export type OtherApp = keyof typeof otherApps;

const isOtherApp = (scheme: string): scheme is OtherApp => Object.hasOwn(otherApps, scheme);

/** Who made the phone, what else is installed on it, and how one gets there. */
export class SimulatedApps {
  maker: string;
  readonly installed = new Set<OtherApp>(["weixin", "mimarket"]);
  /** Every address that went to another app, newest last. */
  readonly opened: string[] = [];
  /** How often the system asked for a rating; `undefined` when this system has no such dialog. */
  ratingDialogs: number | undefined;

  constructor(
    channels: MethodChannels,
    maker: string,
    private readonly browserLinks: Links,
    private readonly leave: () => void,
  ) {
    this.maker = maker;
    channels.provide("com.kestrova.app/wechat_customer_service", {
      isWeChatInstalled: () => this.installed.has("weixin"),
      openCustomerService: ({ url }: { url: string }) => this.openApp("weixin", url),
    });
  }

  private openApp(app: OtherApp, url: string) {
    if (!this.installed.has(app)) return false;
    this.opened.push(url);
    this.leave();
    return true;
  }

  readonly links: Links = {
    open: async (url) => {
      const scheme = url.slice(0, url.indexOf(":"));
      if (isOtherApp(scheme)) return this.openApp(scheme, url);
      this.opened.push(url);
      // A desk has no telephone, but everybody's phone has.
      return scheme === "tel" || this.browserLinks.open(url);
    },
    copyText: (text) => this.browserLinks.copyText(text),
  };

  readonly review: AppReview = {
    isAvailable: async () => this.ratingDialogs !== undefined,
    request: async () => void (this.ratingDialogs = (this.ratingDialogs ?? 0) + 1),
  };

  deviceOf(browser: Device): Device {
    return {
      memory: browser.memory,
      packageInformation: () => browser.packageInformation(),
      deviceInformation: async () => {
        return { ...(await browser.deviceInformation()), manufacturer: this.maker, brand: this.maker };
      },
    };
  }
}
