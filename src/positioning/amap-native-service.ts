import type { Channels } from "../platform/channels.ts";
import { print } from "../core/print.ts";
import { printed } from "../core/printed-form.ts";

const channel = "amap_native";

type NativeLocation = { readonly latitude: number; readonly longitude: number; readonly address?: string };
export type NativeMapEvent = { readonly type?: string } & Readonly<Record<string, unknown>>;

/** The bridge to the map SDK, one for the whole app. */
export class AmapNativeService {
  isInitialized = false;

  constructor(
    private readonly channels: Channels,
    private readonly apiKey: string,
  ) {}

  /** Never fails; the answer may come long after the caller has gone on. */
  async initialise() {
    if (this.isInitialized) {
      print("AmapNativeService: 已初始化，跳过");
      return true;
    }
    try {
      this.isInitialized =
        (await this.channels.invoke(channel, "initialize", { apiKey: this.apiKey }, 60_000)) === true;
      print(() => `AmapNativeService: 初始化${this.isInitialized ? "成功" : "失败"}`);
    } catch (error) {
      print(() => `AmapNativeService: 初始化异常: ${printed(error)}`);
    }
    return this.isInitialized;
  }

  /** None when the map SDK does not know where the phone is. Never fails. */
  async getOnceLocation() {
    try {
      const reply = (await this.channels.invoke(channel, "getOnceLocation")) as NativeLocation | null;
      return reply ? { ...reply, address: reply.address ?? "" } : undefined;
    } catch (error) {
      print(() => `获取定位失败: ${printed(error)}`);
      return undefined;
    }
  }

  nativeMapEvents(listener: (event: NativeMapEvent) => void) {
    return this.channels.listen("amap_native_events", (event) => listener(event as NativeMapEvent));
  }
}
