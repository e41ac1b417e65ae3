import { hasNetworkConnection, type ConnectionKind, type Connectivity } from "../../platform/phone/connectivity.ts";
import { makeNetworkException } from "../app-exception.ts";
import { translateKey } from "../language/translations.ts";
import { print } from "../print.ts";
import { pause } from "../../platform/waiting/pause.ts";

const checks = 4;
const interval = 1000;
/** Longer than this is no moment between two masts any more. */
const longestGap = (checks - 1) * interval;

const lostAt = new WeakMap<Connectivity, number>();

/** From then on it is known how long the network has been gone: who asks after minutes without one is told at once. */
export function noteNetworkLosses(connectivity: Connectivity) {
  const note = (kinds: readonly ConnectionKind[]) => {
    if (hasNetworkConnection(kinds)) lostAt.delete(connectivity);
    else if (!lostAt.has(connectivity)) lostAt.set(connectivity, performance.now());
  };
  connectivity.onChange(note);
  connectivity.kinds().then(note, (error: unknown) => print(() => `网络状态未知: ${String(error)}`));
}

type NetworkWish = { readonly message?: string | undefined; readonly signal?: AbortSignal | undefined };

/** Outlasts a moment without a network, as between two masts or on the way out of a lift: three seconds at most. */
export async function requireNetwork(connectivity: Connectivity, { message, signal }: NetworkWish = {}) {
  for (let check = 1; !hasNetworkConnection(await connectivity.kinds()); check++) {
    signal?.throwIfAborted();
    const isLong = performance.now() - (lostAt.get(connectivity) ?? Infinity) >= longestGap;
    if (check === checks || isLong) {
      throw makeNetworkException(message ?? translateKey("A00161"), "NETWORK_NOT_CONNECTED", { detail: "网络未连接" });
    }
    print("网络未连接，等待1秒后重新检查");
    await pause(interval);
    signal?.throwIfAborted();
  }
}
