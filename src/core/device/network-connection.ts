import { hasNetworkConnection, type Connectivity } from "../../platform/phone/connectivity.ts";
import { makeNetworkException } from "../app-exception.ts";
import { translateKey } from "../language/translations.ts";
import { print } from "../print.ts";
import { pause } from "../../platform/waiting/pause.ts";

const checks = 4;

type NetworkWish = { readonly message?: string | undefined; readonly signal?: AbortSignal | undefined };

/** Outlasts a moment without a network, as between two masts or on the way out of a lift. Fails after three seconds. */
export async function requireNetwork(connectivity: Connectivity, { message, signal }: NetworkWish = {}) {
  for (let check = 1; !hasNetworkConnection(await connectivity.kinds()); check++) {
    signal?.throwIfAborted();
    if (check === checks) {
      throw makeNetworkException(message ?? translateKey("A00161"), "NETWORK_NOT_CONNECTED", { detail: "网络未连接" });
    }
    print("网络未连接，等待1秒后重新检查");
    await pause(1000);
    signal?.throwIfAborted();
  }
}
