import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { print } from "../../../core/print.ts";
import type { Shown } from "../../../core/shown.ts";
import type { CompassService } from "../../../positioning/compass-service.ts";
import type { LocationProvider } from "../../../positioning/location-provider.ts";

/** What is told of the places along the way. A ride passes too many of them. */
export interface AlongTheWay {
  pauseRouteBroadcast(): void;
  resumePoiAnnouncements(): void;
}

/**
 * What a journey changes for the whole app: positions, compass and the announcements along the way. A new journey may begin
 * before the old one has ended: only the last one that began can change anything.
 */
export class JourneyMode {
  private owner: object | undefined;
  private isSimulating = false;
  private leaveApp = () => {};

  constructor(
    private readonly provider: LocationProvider,
    private readonly compass: Pick<CompassService, "setCompassNavigationActive">,
    private readonly places: AlongTheWay,
    private readonly config: Pick<ConfigManager, "getConfigDomain">,
    private readonly app: Shown,
  ) {}

  begin(owner: object) {
    const { provider } = this;
    this.owner = owner;
    this.leaveApp();
    this.setSensors(true);
    if (!this.config.getConfigDomain("navigation").useEmulatorNavi || provider.isInSimulationMode) return;
    provider.enableSimulationMode();
    this.isSimulating = true;
    print("NavigationEngineImpl: simulation mode enabled (by engine)");
  }

  walk(owner: object) {
    if (owner !== this.owner) return;
    this.places.resumePoiAnnouncements();
    this.provider.enableNavigationMode();
  }

  ride(owner: object) {
    if (owner !== this.owner) return;
    this.places.pauseRouteBroadcast();
    this.provider.disableNavigationMode();
  }

  /** The end of a walk: nobody tells any more where on the way the user is. */
  reachEnd(owner: object) {
    if (owner === this.owner) this.provider.disableNavigationMode();
  }

  /** The way to the door is told to whoever holds the phone. In a pocket nothing is left to be told. */
  arrive(owner: object) {
    if (owner !== this.owner) return;
    this.leaveApp();
    this.leaveApp = this.app.onChange((isShown) => this.setSensors(isShown));
    this.setSensors(this.app.isShown);
  }

  end(owner: object) {
    const { provider } = this;
    if (owner !== this.owner) return;
    this.owner = undefined;
    this.leaveApp();
    if (this.isSimulating) {
      this.isSimulating = false;
      // Whoever ends a journey needn't wait for the first real position.
      void provider.disableSimulationMode();
      print("NavigationEngineImpl: simulation mode disabled (by engine)");
    }
    this.setSensors(false);
    provider.disableNavigationMode();
    this.places.resumePoiAnnouncements();
  }

  private setSensors(areOn: boolean) {
    this.provider.setLocationNavigationActive(areOn);
    this.compass.setCompassNavigationActive(areOn);
  }
}
