import { print } from "../../../core/print.ts";

/** What the guidance has no words of its own for: lost satellites, and stairs, escalators and lifts ahead. */
const toldBySdk = /手机卫星定位信号|(?<!走完|离开)(?:阶梯|楼梯|台阶|扶梯|电梯)/;

/** Whether a sentence of the map SDK is heard: the guidance has said the others in its own words. */
export function isSdkSoundHeard(text: string) {
  const found = toldBySdk.exec(text)?.[0];
  print(() =>
    found
      ? `WalkingPlanner: SDK sound passthrough [${found}] - "${text}"`
      : `WalkingPlanner: SDK sound suppressed (not in whitelist) - "${text}"`,
  );
  return found !== undefined;
}
