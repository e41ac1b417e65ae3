import { Listeners } from "../../platform/listeners.ts";
import type { Connectivity } from "../../platform/phone/connectivity.ts";
import { print } from "../print.ts";
import type { ConfigManager } from "../configuration/config-manager.ts";
import type { HttpClient, HttpRequestOptions } from "./http-client.ts";
import { readServiceAnswer } from "./service-answer.ts";

/** Tells screens that the network has changed, and fetches what the service answers in its usual frame. */
export class NetworkService {
  /** The app goes on without a network: what needs one says so by itself. */
  readonly isConnected: boolean = true;
  private readonly changes = new Listeners<void>();
  /** Whoever listens twice stands here twice. */
  private readonly listeners: { readonly listener: () => void; readonly stop: () => void }[] = [];

  constructor(
    private readonly http: HttpClient,
    private readonly config: ConfigManager,
    connectivity: Connectivity,
  ) {
    connectivity.onChange(() => this.changes.tell());
  }

  addNetworkListener(listener: () => void) {
    print(() => `NetworkService: 添加监听器，当前监听器数量: ${this.listeners.length}`);
    this.listeners.push({ listener, stop: this.changes.add(listener) });
    print(() => `NetworkService: 监听器添加完成，当前监听器数量: ${this.listeners.length}`);
  }

  removeNetworkListener(listener: () => void) {
    const at = this.listeners.findIndex((known) => known.listener === listener);
    if (at >= 0) this.listeners.splice(at, 1)[0]!.stop();
  }

  async getJson<T>(path: string, convert: (data: unknown) => T, options?: HttpRequestOptions) {
    return readServiceAnswer((await this.http.get(path, options)).data, convert);
  }

  endpointUrl(path: string) {
    const { apiBaseUrl } = this.config.getConfigDomain("network");
    return `${apiBaseUrl.replace(/\/?$/, "/")}${path.replace(/^\//, "")}`;
  }
}
