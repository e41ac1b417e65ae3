import type { Links } from "../phone/links.ts";
import type { System } from "../phone/system.ts";

/** Another app comes to the front within this time, in milliseconds, or there is none. */
const leavingLimit = 1000;

export class BrowserLinks implements Links {
  constructor(private readonly system: Pick<System, "lifecycleState" | "onLifecycleChange">) {}

  async open(url: string) {
    try {
      if (!/^https?:/i.test(url)) return await this.openOtherApp(url);
      // With "noopener" the browser never says whether a window came; a refused address throws.
      open(url, "_blank", "noopener,noreferrer");
      return true;
    } catch {
      return false;
    }
  }

  /** The browser says nothing about an address that no app takes: that one left the page is the only sign. */
  private openOtherApp(url: string) {
    return new Promise<boolean>((resolve) => {
      const end = (hasLeft: boolean) => {
        clearTimeout(timer);
        stop();
        resolve(hasLeft);
      };
      const timer = setTimeout(() => end(false), leavingLimit);
      const stop = this.system.onLifecycleChange((state) => state !== "resumed" && end(true));
      const link = document.createElement("a");
      link.href = url;
      link.click();
    });
  }

  async copyText(text: string) {
    await navigator.clipboard.writeText(text);
  }
}
