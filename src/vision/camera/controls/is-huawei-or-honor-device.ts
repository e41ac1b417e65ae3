import type { Device } from "../../../platform/phone/device.ts";

let answer: Promise<boolean> | undefined;

/** These phones take another way of zooming. Asked once per process. */
export function isHuaweiOrHonorDevice(device: Device) {
  answer ??= device.deviceInformation().then(
    ({ brand, manufacturer }) => /huawei|honor/.test((brand || manufacturer).toLowerCase()),
    () => false,
  );
  return answer;
}
