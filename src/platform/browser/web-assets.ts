import type { Assets } from "../phone/assets.ts";

/** The app's own files, served beside the page. */
export class WebAssets implements Assets {
  constructor(private readonly base: string) {}

  url(key: string) {
    return this.base + key.replace(/^assets\//, "");
  }

  async text(key: string) {
    return (await this.fetch(key)).text();
  }

  async bytes(key: string) {
    return new Uint8Array(await (await this.fetch(key)).arrayBuffer());
  }

  private async fetch(key: string) {
    const response = await fetch(this.url(key));
    if (!response.ok) throw new Error(`The asset ${key} can't be loaded: ${response.status}`);
    return response;
  }
}
