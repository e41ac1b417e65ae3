import type { Links } from "../links.ts";

export class BrowserLinks implements Links {
  async open(url: string) {
    // With "noopener" the browser never says whether a window came; a refused address throws.
    try {
      open(url, "_blank", "noopener,noreferrer");
      return true;
    } catch {
      return false;
    }
  }

  async copyText(text: string) {
    await navigator.clipboard.writeText(text);
  }
}
