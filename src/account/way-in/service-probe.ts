import { settings } from "../../core/settings.ts";

const timeLimit = 5000;

/** Asks the cloud service for a sign of life. */
export class ServiceProbe {
  constructor(private readonly fetch: typeof globalThis.fetch) {}

  /** The status with which its base endpoint answers. Fails when no answer comes. */
  async status(): Promise<number> {
    const response = await this.fetch(settings.apiBaseUrl, {
      signal: AbortSignal.timeout(timeLimit),
      cache: "no-store",
    });
    await response.arrayBuffer();
    return response.status;
  }
}
