import { hasNetworkConnection, type Connectivity } from "../../platform/connectivity.ts";
import { makeNetworkException } from "../app-exception.ts";
import { translateKey } from "../language/translations.ts";

/** Fails at once without a network: whoever waits learns more from a sentence than from silence. */
export async function requireNetwork(connectivity: Connectivity, message = translateKey("A00161")) {
  if (hasNetworkConnection(await connectivity.kinds())) return;
  throw makeNetworkException(message, "NETWORK_NOT_CONNECTED", { detail: "网络未连接" });
}
