import { AppException, makeDeviceException, makeUnknownException } from "../../core/app-exception.ts";
import { translateKey } from "../../core/language/translations.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { PictureSize } from "../../platform/camera.ts";
import type { DetectStatus } from "../scanning/detect-status.ts";
import { DetectionException } from "./detection-exception.ts";
import type { DocumentDetectionConfig, DocumentDetectionService } from "./document-detection-service.ts";
import type { DocumentPostureDetector } from "./document-posture-detector.ts";
import type { DocumentQuad } from "./document-quad.ts";
import type { SpokenHints } from "./spoken-hints.ts";

export type SheetHuntParts = {
  readonly detection: Pick<DocumentDetectionService, "detectFromFrame">;
  readonly vibration: { mediumImpactFeedback(): Promise<unknown> };
  readonly hints: SpokenHints;
  /** No outlines are told once, and not again. */
  readonly report: (quads: readonly DocumentQuad[], status: DetectStatus) => void;
  /** A look has failed. */
  readonly fail: (error: unknown) => void;
};

/** What is looked for. */
export type HuntedSheet = {
  readonly logName: string;
  readonly word: "文档" | "卡片";
  readonly detection: DocumentDetectionConfig;
  readonly posture: DocumentPostureDetector;
};

/** One hunt for a sheet in the live picture, until its photo is taken. What is still under way after its end has no effect. */
export class SheetHunt {
  private readonly ending = new AbortController();
  readonly signal = this.ending.signal;
  private isBusy = false;
  /** Since when the phone has been held well; nothing while it isn't. */
  private heldWellSince: number | undefined;
  private lastReportedCount = 0;

  constructor(
    private readonly parts: SheetHuntParts,
    private readonly sheet: HuntedSheet,
  ) {}

  end() {
    this.ending.abort();
  }

  /** One frame at a time; those that come meanwhile are left out. */
  lookAt(
    { frame, rotation }: { readonly frame: PictureSize; readonly rotation: number },
    what: "检测" | "姿态检测",
    act: (quads: readonly DocumentQuad[], hunt: SheetHunt) => void | Promise<void>,
  ) {
    const { logName, word, detection } = this.sheet;
    if (this.isBusy) return print(() => `${logName}: 跳过处理，当前已有图片在检测中`);
    this.isBusy = true;
    print(() => `${logName}: 处理${word}${what}，图像尺寸: ${frame.width}x${frame.height}`);
    const work = async () => {
      const quads = await this.parts.detection.detectFromFrame(detection, rotation);
      if (!this.signal.aborted) await act(quads, this);
    };
    work()
      .catch((error: unknown) => this.signal.aborted || this.parts.fail(error))
      .finally(() => (this.isBusy = false));
  }

  report(quads: readonly DocumentQuad[], status: DetectStatus) {
    const isNews = quads.length > 0 || this.lastReportedCount > 0;
    this.lastReportedCount = quads.length;
    if (isNews) this.parts.report(quads, status);
  }

  startOver() {
    this.heldWellSince = undefined;
  }

  /** Leads the hand. Answers since when the phone has been held well, and nothing while it isn't. */
  lead(quad: DocumentQuad) {
    const { status, message } = this.sheet.posture.checkPosture(quad);
    if (status === "ok") {
      this.report([quad], "recognizing");
      return (this.heldWellSince ??= performance.now());
    }
    this.startOver();
    this.parts.hints.hint(message);
    this.report([quad], "detected");
    return undefined;
  }

  /** The photo's path; nothing when nobody wants it any more. */
  async photograph(take: (signal: AbortSignal) => Promise<string | undefined>) {
    const photo = await take(this.signal);
    if (photo !== undefined || this.signal.aborted) return photo;
    const cause = { detail: "设备无法拍照", code: "CAMERA_TAKE_PICTURE_EXCEPTION" };
    throw makeDeviceException(translateKey("A00126"), cause);
  }

  buzz() {
    this.parts.vibration
      .mediumImpactFeedback()
      .catch((error: unknown) => print(() => `${this.sheet.logName}: ${printed(error)}`));
  }
}

/** One look that fails is followed by the next one; without a finder all would. */
export const isPassing = (error: unknown) => !(error instanceof DetectionException && error.code === "CONFIG_ERROR");

export function sheetFailure(error: unknown, what: string) {
  if (error instanceof AppException) return error;
  const detail = `${what}: ${printed(error)}`;
  return makeUnknownException(translateKey("A00127"), { code: "UNKNOWN_APP_EXCEPTION", detail, underlying: error });
}
