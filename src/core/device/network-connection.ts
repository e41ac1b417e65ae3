import { hasNetworkConnection, type Connectivity } from "../../platform/connectivity.ts";
import { print } from "../print.ts";

/** Whether there is a network. Without one it looks again each second, `retries` times. */
export async function waitForNetwork(connectivity: Connectivity, retries = 3) {
  for (let attempt = 0; !hasNetworkConnection(await connectivity.kinds()); attempt++) {
    if (attempt >= retries) return false;
    print("网络未连接，等待1秒后重新检查");
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
  return true;
}
