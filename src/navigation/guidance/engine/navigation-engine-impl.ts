import { printed } from "../../../core/printed-form.ts";
import { Listeners } from "../../../platform/listeners.ts";
import type { WalkNaviController } from "../../../platform/map/guide/walk-navi-controller.ts";
import type { NavigationVisibility } from "../commands/engine-state.ts";
import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { Journey } from "../journey/journey.ts";
import type { WalkingPlanner } from "../walk/walking-planner.ts";
import { parseSdkSteps } from "../way/sdk-steps.ts";
import type { EngineInput, EngineInputRecord, GpsSignalStrength } from "./engine-input-record.ts";
import { readProgress, readReroute } from "./guide-reports.ts";
import { type EngineNeighbours, JourneySession, log } from "./journey-session.ts";
import type { NavigationEngine } from "./navigation-engine.ts";

type Values = Readonly<Record<string, unknown>>;

const signalStrengths: Readonly<Record<number, GpsSignalStrength>> = { 1: "strong", 2: "weak", 3: "smartPos" };

/** The door to one journey: for the page that shows it, and for the map SDK's reports. */
export class NavigationEngineImpl implements NavigationEngine {
  private session: JourneySession | undefined;
  private isClosed = false;
  private visibility: NavigationVisibility = "visible";
  private readonly commands = new Listeners<GuidanceCommand>();
  private readonly inputs = new Listeners<EngineInputRecord>();

  constructor(private readonly neighbours: EngineNeighbours) {}

  get walkingPlanner() {
    return this.session?.walk;
  }

  onCommand = (hear: (command: GuidanceCommand) => void) => this.commands.add(hear);
  onInput = (hear: (record: EngineInputRecord) => void) => this.inputs.add(hear);

  async startSession(journey: Journey) {
    if (this.isClosed) return;
    const { session: before, neighbours } = this;
    const listener = {
      tell: this.commands.tell,
      record: (input: EngineInput) => this.record(input),
      hearSignal: (strength: number) => this.onGpsSignalTypeChanged(strength),
      moveTo: ({ latitude, longitude }: Journey["origin"]) => this.injectGpsPosition(latitude, longitude),
    };
    const session = new JourneySession(journey, neighbours, listener, this.visibility);
    this.session = session;
    if (before) log("session already running, stopping first");
    await before?.end();
    await session.begin();
  }

  async stopNavigation() {
    this.isClosed = true;
    await this.session?.end();
  }

  setEngineVisibility(visibility: NavigationVisibility) {
    if (visibility === this.visibility) return;
    this.visibility = visibility;
    this.session?.setVisibility(visibility);
    log(`visibility=${visibility}`);
  }

  renew(command: GuidanceCommand) {
    if (!this.running) return undefined;
    return command.later ? command.later() : command;
  }

  presentInstruction() {
    return this.running?.planner?.presentInstruction();
  }

  sentenceEnded(command: GuidanceCommand) {
    this.walkingPlanner?.sentenceEnded(command);
  }

  confirmTransfer(segmentIndex: number) {
    this.running?.leaveSegment(segmentIndex, "transfer confirmed");
  }

  completeSegment(segmentIndex: number) {
    this.running?.completeSegment(segmentIndex);
  }

  completeTransitSegment(segmentIndex: number) {
    this.running?.completeRide(segmentIndex);
  }

  selectTransitAlternative(segmentIndex: number, alternativeIndex: number) {
    this.running?.switchLine(segmentIndex, alternativeIndex);
  }

  manualArrival() {
    log("manual arrival");
    const guide = this.running?.guide;
    this.onSdkArrivedDestination(true);
    guide?.manualArrival().catch(() => {});
  }

  attachGuide(controller: WalkNaviController, hearRoute: (isFound: boolean) => void) {
    if (this.session) this.session.guide = controller;
    let hasRoute = false;
    controller.onCalculateRouteSuccess = (route) => {
      const { steps } = route;
      if (Array.isArray(steps) && steps.length > 0) this.updateStepsWithLinks(steps);
      if (hasRoute) this.onRerouteSuccess(route);
      hasRoute = true;
      hearRoute(true);
    };
    controller.onCalculateRouteFailure = () => {
      this.onRouteFailure();
      hearRoute(false);
    };
    controller.onPlayNaviSound = (text, type) => this.handleSdkNaviSound(text, type);
    controller.onNaviInfoUpdate = (info) => this.onSdkNaviInfoUpdate(info);
    controller.onNaviLocationUpdate = (latitude, longitude, heading, speed, ...place) => {
      this.onSdkNaviLocation(latitude, longitude, heading, speed);
      this.setSdkPosition(...place);
    };
    controller.onArrivedDestination = () => this.onSdkArrivedDestination();
    controller.onGpsSignalUpdate = (strength) => this.onGpsSignalTypeChanged(strength);
    controller.onExternalLocationSet = (latitude, longitude) => this.injectGpsPosition(latitude, longitude);
  }

  onRouteFailure() {
    this.take("onRouteFailure", (walk) => walk.rerouteFailed());
  }

  private updateStepsWithLinks(steps: readonly unknown[]) {
    this.take("updateStepsWithLinks", (walk) => walk.followSteps(parseSdkSteps(steps)));
  }

  private onRerouteSuccess(route: Values) {
    this.take("onRerouteSuccess", (walk) => {
      const { polyline, routeLength, routeTime } = readReroute(route);
      if (polyline.length === 0) return log("onRerouteSuccess - polyline 缺失，跳过");
      if (routeLength === undefined || routeTime === undefined) {
        const found = `routeLength=${printed(routeLength)}, routeTime=${printed(routeTime)}`;
        return log(`onRerouteSuccess - routeLength/routeTime 缺失 (${found})，跳过`);
      }
      walk.rerouted(polyline, routeLength, routeTime);
    });
  }

  private onSdkNaviInfoUpdate(info: Values) {
    this.record({ kind: "naviInfo", info });
    this.take("onSdkNaviInfoUpdate", (walk) => {
      const progress = readProgress(info);
      if (progress) walk.progressTo(progress);
    });
  }

  private handleSdkNaviSound(text: string, type: number) {
    this.record({ kind: "naviSound", text, type });
    if (text === "" || !this.running) return;
    if (this.walkingPlanner) this.take("handleSdkNaviSound", (walk) => walk.hearSdk(text));
    else this.commands.tell({ type: "sdkNaviSound", soundText: text });
  }

  private onSdkNaviLocation(lat: number, lng: number, bearing: number, speed: number) {
    this.take("onSdkNaviLocation", ({ roadName: road }) => {
      const place = { lat, lng, bearing, speed, road, timestamp: new Date() };
      this.neighbours.provider.emitNavigationFallbackPosition(place);
    });
  }

  /** Off the way there are none. */
  private setSdkPosition(stepIndex?: number, linkIndex?: number, pointIndex?: number) {
    this.take("setSdkPosition", (walk) => walk.setSdkPosition(stepIndex, linkIndex, pointIndex));
  }

  private onSdkArrivedDestination(force = false) {
    this.running?.walkEnded(force);
  }

  private onGpsSignalTypeChanged(code: number) {
    this.running?.signal.heard();
    this.record({ kind: "gpsSignal", strength: signalStrengths[code] ?? "unknown" });
  }

  private injectGpsPosition(lat: number, lng: number) {
    if (!this.running) return;
    const moment = { accuracy: 10, altitude: 0, speed: 1.2, bearing: 0, timestamp: Date.now() };
    this.neighbours.provider.applySimulatedLocation({ lat, lng, ...moment, mode: "gps", gpsValid: true });
  }

  private get running() {
    return this.session?.isOver ? undefined : this.session;
  }

  /** A report that can't be read is dropped. So is what comes from a view whose walk is over. */
  private take(report: string, read: (walk: WalkingPlanner) => void) {
    const { walk, guide } = this.running ?? {};
    if (!walk || !guide) return;
    try {
      read(walk);
    } catch (error) {
      log(`${report} 失败 - ${printed(error)}`);
    }
  }

  private record(input: EngineInput) {
    if (this.inputs.size > 0 && this.running) this.inputs.tell({ ...input, time: new Date() });
  }
}
