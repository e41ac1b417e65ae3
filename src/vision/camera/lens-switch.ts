import type { CameraDescription } from "../../platform/camera.ts";
import type { CameraInUse } from "./camera-in-use.ts";
import { log, logFailure } from "./camera-log.ts";
import { delay } from "./delay.ts";
import type { ImageStreamHub } from "./frames/image-stream-hub.ts";

const oneFrame = 16;

/** Changes the lens. It never fails: `lensDirection` tells which one is in use afterwards. */
export async function switchLens(
  camera: CameraInUse,
  stream: ImageStreamHub,
  target: CameraDescription,
  selfHeal: (reason: string) => void,
) {
  const { controller, initFuture } = camera;
  if (!camera.isInitialized || !controller) {
    if (!initFuture) return;
    // The opening under way takes the lens along.
    camera.wantedLens = target.lensDirection;
    return initFuture.catch(() => {});
  }
  if (camera.operationInProgress) return log("相机操作正在进行中，跳过镜头切换");
  camera.operationInProgress = true;
  const { closings } = camera;
  const isCalledOff = () => closings !== camera.closings;
  const wasStreaming = stream.isRunning;
  const flashMode = camera.flash.appliedFlashMode;
  // When the camera is paused meanwhile, it comes back with the lens that was asked for.
  camera.wantedLens = target.lensDirection;
  try {
    camera.publish("CameraSwitchStartEvent");
    log("发布镜头切换开始事件");
    if (wasStreaming) stream.stop();
    await delay(oneFrame);
    if (isCalledOff()) return;
    await controller.setDescription(target);
    await camera.lockPortrait(controller, "切换镜头后重新锁定方向成功", "切换镜头后重新锁定方向失败");
    if (isCalledOff()) return;
    await camera.flash.restoreFlashMode(flashMode);
    if (isCalledOff()) return;
    log("镜头切换成功");
    await camera.changedTo(target);
  } catch (error) {
    if (isCalledOff()) return;
    logFailure("镜头切换失败，尝试重新初始化", error);
    await reopen(camera, selfHeal);
  } finally {
    if (wasStreaming && camera.isReady) void stream.start();
    camera.publish("CameraSwitchCompleteEvent");
    log("发布镜头切换完成事件");
    camera.operationInProgress = false;
    await delay(oneFrame);
  }
}

/** A new controller for the wanted lens; when that fails, too, the former lens comes back. */
async function reopen(camera: CameraInUse, selfHeal: (reason: string) => void) {
  const former = camera.lensDirection;
  const flashMode = camera.flash.appliedFlashMode;
  const closed = camera.close();
  const { closings } = camera;
  await closed.catch((error: unknown) => logFailure("清理旧控制器时出错", error));
  if (closings !== camera.closings) return;
  try {
    await camera.open();
    if (closings !== camera.closings) return;
    await camera.flash.restoreFlashMode(flashMode);
    if (closings === camera.closings) await camera.changedTo(camera.controller!.description);
  } catch (error) {
    logFailure("镜头切换过程出错", error);
    if (closings !== camera.closings) return;
    camera.wantedLens = former;
    selfHeal("镜头切换失败");
  }
}
