import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { WishFollower } from "../../../core/wish-follower.ts";
import { handOver } from "../../../positioning/sensor-wish.ts";
import type { PoiBroadcastService } from "./poi-broadcast-service.ts";

type Neighbours = {
  readonly broadcast: Pick<PoiBroadcastService, "startPoiAnnouncements" | "stopPoiAnnouncements">;
  readonly config: Pick<ConfigManager, "getConfigDomain" | "watchConfigDomain">;
  readonly hasScreenReader: () => boolean;
};

/**
 * Has the places along the way named while the user is under way and has that switched on, wherever they did so. Nobody else
 * starts or stops it.
 */
export class PlacesAlongTheWay {
  private readonly travels = new Set<object>();
  private readonly naming: WishFollower<boolean>;

  constructor(private readonly neighbours: Neighbours) {
    const { broadcast, config, hasScreenReader } = neighbours;
    this.naming = new WishFollower(false, {
      reach: async (isWanted, signal) => {
        if (isWanted) return broadcast.startPoiAnnouncements(hasScreenReader());
        // One page hands the way on to the next one.
        await handOver();
        if (!signal.aborted) await broadcast.stopPoiAnnouncements();
      },
      pauseAfter: () => undefined,
    });
    config.watchConfigDomain("navigation", () => this.follow());
  }

  /** The user is under way, until the returned end. */
  travel = () => {
    const travel = {};
    this.travels.add(travel);
    this.follow();
    return () => {
      this.travels.delete(travel);
      this.follow();
    };
  };

  private follow() {
    this.naming.want(this.travels.size > 0 && this.neighbours.config.getConfigDomain("navigation").enablePoiBroadcast);
  }
}
