import { print } from "../core/print.ts";
import type { AmapNativeService, NativeMapEvent } from "./amap-native-service.ts";

/** Knows where the user is. */
export class LocationProvider {
  private stop?: () => void;
  lastLocation?: NativeMapEvent;

  constructor(private readonly amap: AmapNativeService) {}

  subscribeNativeLocation() {
    if (this.stop) return;
    this.stop = this.amap.nativeMapEvents((event) => {
      if (event.type === "location") this.lastLocation = event;
    });
    print("LocationProvider: 已初始化，订阅原生定位流");
  }
}
