import type { Shown } from "../core/shown.ts";
import { WishFollower } from "../core/wish-follower.ts";
import { PlatformError } from "../platform/channels.ts";
import type { AmapNativeService } from "./amap-native-service.ts";
import { handOver } from "./sensor-wish.ts";

/** Without a position for so long, in milliseconds, whoever listens is told. */
const longestGap = 60_000;
const longestPause = 10_000;

type ContinuousLocationOptions = {
  readonly amap: Pick<AmapNativeService, "startLocation" | "stopLocation">;
  readonly app: Shown;
  readonly onRunning: (isRunning: boolean) => void;
  readonly onTrouble: (trouble: PlatformError) => void;
};

/** Keeps the phone's positions coming while they are wanted, and says once why there are none. */
export class ContinuousLocation {
  /** Why there are no positions at present. Its code is "PERMISSION_DENIED", "POSITION_UNAVAILABLE", "NO_ANSWER" or "NO_FIX". */
  trouble: PlatformError | undefined;
  private gapTimer: ReturnType<typeof setTimeout> | undefined;
  /** The phone may have ended its positions by itself: a start alone would change nothing. */
  private isStale = false;
  /** Not known after a start or a stop without an answer: it may still come about. */
  private isOn: boolean | undefined = false;
  private readonly device: WishFollower<boolean>;

  constructor(private readonly options: ContinuousLocationOptions) {
    this.device = new WishFollower(false, {
      reach: (isWanted, signal) => this.reach(isWanted, signal),
      pauseAfter: (failures) =>
        this.device.wish || failures < 5 ? Math.min(failures * 1000, longestPause) : undefined,
    });
    // The user comes back from the system's settings.
    options.app.onChange((isShown) => isShown && this.tryAgain());
  }

  /** Whatever kept the positions away may be over. */
  tryAgain() {
    if (this.trouble && this.device.wish) this.device.lost();
  }

  want(isWanted: boolean) {
    this.device.want(isWanted);
    this.trouble = undefined;
    this.watchGap();
  }

  fixCame() {
    this.trouble = undefined;
    this.watchGap();
  }

  failed(error: unknown) {
    if (!this.device.wish) return;
    this.isStale = true;
    this.tell(error instanceof PlatformError ? error : new PlatformError("POSITION_UNAVAILABLE", String(error)));
  }

  private async reach(isWanted: boolean, signal: AbortSignal) {
    const { amap, onRunning } = this.options;
    if (!isWanted) await handOver();
    // The wish may have gone and come back while the phone was slow.
    if (signal.aborted || (this.isOn === isWanted && !this.isStale)) return;
    if (this.isStale && isWanted) await amap.stopLocation();
    this.isStale = false;
    const hasFollowed = await (isWanted ? amap.startLocation() : amap.stopLocation());
    if (hasFollowed) {
      this.isOn = isWanted;
      return onRunning(isWanted);
    }
    this.isOn = undefined;
    const failure = new PlatformError("NO_ANSWER", "The map SDK doesn't start or stop its positions");
    if (this.device.wish) this.tell(failure);
    throw failure;
  }

  private watchGap() {
    clearTimeout(this.gapTimer);
    if (!this.device.wish) return;
    this.gapTimer = setTimeout(() => {
      if (!this.trouble) this.tell(new PlatformError("NO_FIX", "No position for a minute"));
    }, longestGap);
  }

  private tell(trouble: PlatformError) {
    if (trouble.code === this.trouble?.code) return;
    this.trouble = trouble;
    this.options.onTrouble(trouble);
  }
}
