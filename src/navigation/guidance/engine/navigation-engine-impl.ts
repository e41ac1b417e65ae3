import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import type { AppEventBusService } from "../../../core/events/app-event-bus-service.ts";
import { DomainEvent } from "../../../core/events/app-event.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { Listeners } from "../../../platform/listeners.ts";
import type { WalkNaviController } from "../../../platform/map/guide/walk-navi-controller.ts";
import { withTimeLimit } from "../../../platform/time-limit.ts";
import type { Repeat } from "../../../platform/workers/steady-timers.ts";
import type { AmapNativeService } from "../../../positioning/amap-native-service.ts";
import type { LocationProvider } from "../../../positioning/location-provider.ts";
import { parseCompassReading } from "../../../positioning/map-sdk/native-compass-reading.ts";
import type { NavigationVisibility } from "../commands/engine-state.ts";
import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { Journey, Segment } from "../journey/journey.ts";
import type { TransitInfo } from "../journey/transit-info.ts";
import { stepFromRouteStep } from "../journey/walking-journey.ts";
import { WalkingPlanner } from "../walk/walking-planner.ts";
import { parseSdkSteps } from "../way/sdk-steps.ts";
import type { EngineInputRecord, GpsSignalStrength } from "./engine-input-record.ts";
import { readProgress, readReroute } from "./guide-reports.ts";
import type { JourneyMode } from "./journey-mode.ts";
import type { NavigationEngine } from "./navigation-engine.ts";
import type { RidePlanner, RideSurroundings } from "./ride-planner.ts";
import type { SegmentPlanner } from "./segment-planner.ts";

export type EngineNeighbours = {
  readonly amap: Pick<AmapNativeService, "calculateWalkingRoutes" | "nativeMapEvents">;
  readonly provider: LocationProvider;
  readonly config: Pick<ConfigManager, "getConfigDomain" | "watchConfigDomain">;
  readonly events: Pick<AppEventBusService, "publishEvent">;
  /** One for the whole app. */
  readonly mode: JourneyMode;
  /** Also behind a hidden page. */
  readonly repeat: Repeat;
  /** Without it rides are shown, but nobody counts their stops. */
  readonly createRidePlanner?: ((surroundings: RideSurroundings) => RidePlanner) | undefined;
};

/** One journey from its start to its end. What comes back after the end finds it over. */
type Session = {
  readonly journey: Journey;
  readonly ending: AbortController;
  index: number;
  planner?: SegmentPlanner | undefined;
  /** Undoes what the present segment has begun. */
  endings: (() => void)[];
  isSdkArrived: boolean;
  isEndTold: boolean;
  /** The user is asked to confirm a change of lines. */
  awaitsTransfer: boolean;
};

type Values = Readonly<Record<string, unknown>>;

const routeLimit = 8000;
/** Milliseconds without news of the satellites until the map SDK is asked. */
const signalSilence = 60_000;
const signalPoll = 10;
const signalStrengths: Readonly<Record<number, GpsSignalStrength>> = { 1: "strong", 2: "weak", 3: "smartPos" };

const log = (line: string) => print(`NavigationEngineImpl: ${line}`);
const isSubway = ({ type, lineName }: TransitInfo) => type === "subway" || /地铁|号线/.test(lineName);

export class NavigationEngineImpl implements NavigationEngine {
  private session: Session | undefined;
  private isClosed = false;
  private visibility: NavigationVisibility = "visible";
  private guide: WalkNaviController | undefined;
  private signalAt: number | undefined;
  /** Sessions and segments change one after the other. */
  private changes: Promise<void> = Promise.resolve();
  private readonly commands = new Listeners<GuidanceCommand>();
  private readonly inputs = new Listeners<EngineInputRecord>();

  constructor(private readonly neighbours: EngineNeighbours) {}

  onCommand = (hear: (command: GuidanceCommand) => void) => this.commands.add(hear);
  onInput = (hear: (record: EngineInputRecord) => void) => this.inputs.add(hear);

  async startSession(journey: Journey) {
    if (this.session) log("session already running, stopping first");
    this.endSession();
    await this.inTurn(async () => {
      if (this.isClosed) return;
      const session: Session = {
        ...{ journey, index: 0, endings: [], ending: new AbortController() },
        ...{ isSdkArrived: false, isEndTold: false, awaitsTransfer: false },
      };
      this.session = session;
      const { id, type, origin, destination, destinationName: name } = journey;
      const place = ({ latitude: lat, longitude: lng }: Journey["origin"]) => ({ lat, lng });
      this.publish("Navigation.Started", {
        ...{ journey_id: id, journey_type: type, origin: place(origin) },
        destination: { ...place(destination), name },
      });
      this.neighbours.mode.begin(this);
      if (journey.path.segments.length > 0) await this.startSegment(session, 0);
      else log("no segments in path");
    });
  }

  async stopNavigation() {
    this.isClosed = true;
    this.endSession();
    await this.changes;
  }

  setEngineVisibility(visibility: NavigationVisibility) {
    if (visibility === this.visibility) return;
    this.visibility = visibility;
    this.session?.planner?.setVisibility(visibility);
    log(`visibility=${visibility}`);
  }

  renew(command: GuidanceCommand) {
    if (!this.session) return undefined;
    return command.later ? command.later() : command;
  }

  presentInstruction() {
    return this.session?.planner?.presentInstruction();
  }

  sentenceEnded(command: GuidanceCommand) {
    this.walk?.sentenceEnded(command);
  }

  confirmTransfer(segmentIndex: number) {
    this.leaveSegment(segmentIndex, "transfer confirmed");
  }

  completeSegment(segmentIndex: number) {
    this.leaveSegment(segmentIndex, `segment #${segmentIndex} completed`);
  }

  completeTransitSegment(segmentIndex: number) {
    const { session } = this;
    if (!session || session.index !== segmentIndex || session.awaitsTransfer) return;
    const { segments } = session.journey.path;
    const [ride, next] = [segments[segmentIndex]?.transit, segments[segmentIndex + 1]?.transit];
    if (segmentIndex + 1 >= segments.length) this.arrive(session);
    else if (ride && next && isSubway(ride) && isSubway(next)) {
      log("subway transfer detected, emitting transitTransfer");
      session.awaitsTransfer = true;
      const direction = next.terminalName ? `开往${next.terminalName}方向` : "";
      this.tell(session, { type: "transitTransfer", lineName: next.lineName, direction });
    } else this.completeSegment(segmentIndex);
  }

  manualArrival() {
    log("manual arrival");
    this.guide?.manualArrival().catch(() => {});
    this.onSdkArrivedDestination(true);
  }

  selectTransitAlternative(segmentIndex: number, alternativeIndex: number) {
    if (this.session?.index === segmentIndex) this.ride?.switchLine(alternativeIndex);
  }

  attachGuide(controller: WalkNaviController) {
    this.guide = controller;
  }

  updateStepsWithLinks(steps: readonly unknown[]) {
    this.take("updateStepsWithLinks", (walk) => walk.followSteps(parseSdkSteps(steps)));
  }

  onRerouteSuccess(route: Values) {
    this.take("onRerouteSuccess", (walk) => {
      const { polyline, routeLength, routeTime } = readReroute(route);
      if (!polyline?.length) return log("onRerouteSuccess - polyline 缺失，跳过");
      if (routeLength === undefined || routeTime === undefined) {
        const found = `routeLength=${printed(routeLength)}, routeTime=${printed(routeTime)}`;
        return log(`onRerouteSuccess - routeLength/routeTime 缺失 (${found})，跳过`);
      }
      walk.rerouted(polyline, routeLength, routeTime);
    });
  }

  onRouteFailure() {
    this.take("onRouteFailure", (walk) => walk.rerouteFailed());
  }

  onSdkNaviInfoUpdate(info: Values) {
    this.record({ kind: "naviInfo", info });
    this.take("onSdkNaviInfoUpdate", (walk) => {
      const progress = readProgress(info);
      if (progress) walk.progressTo(progress);
    });
  }

  handleSdkNaviSound(text: string, type: number) {
    this.record({ kind: "naviSound", text, type });
    if (text === "" || !this.session) return;
    if (this.session.planner instanceof WalkingPlanner) this.take("handleSdkNaviSound", (walk) => walk.hearSdk(text));
    else this.commands.tell({ type: "sdkNaviSound", soundText: text });
  }

  onSdkNaviLocation(lat: number, lng: number, bearing: number, speed: number) {
    this.take("onSdkNaviLocation", ({ roadName: road }) => {
      const place = { lat, lng, bearing, speed, road, timestamp: new Date() };
      this.neighbours.provider.emitNavigationFallbackPosition(place);
    });
  }

  setSdkPosition(stepIndex?: number, linkIndex?: number, pointIndex?: number) {
    this.take("setSdkPosition", (walk) => walk.setSdkPosition(stepIndex, linkIndex, pointIndex));
  }

  onSdkArrivedDestination(force = false) {
    const { session } = this;
    if (!session) return;
    const { walk } = this;
    if (!walk) return log("_walkingPlanner is null, skip arrival");
    if (session.isSdkArrived && !force) return log("SDK arrived already handled, skip");
    session.isSdkArrived = true;
    walk.arrive();
    const next = session.journey.path.segments[session.index + 1];
    if (!next) return;
    if (next.type === "walking") return this.completeSegment(session.index);
    const stationName = next.transit?.departureStop.name;
    if (stationName) this.tell(session, { type: "walkingSegmentArrived", stationName });
  }

  onGpsSignalTypeChanged(code: number) {
    if (!this.session) return;
    this.signalAt = performance.now();
    this.record({ kind: "gpsSignal", strength: signalStrengths[code] ?? "unknown" });
  }

  injectGpsPosition(lat: number, lng: number) {
    if (!this.session) return;
    const moment = { accuracy: 10, altitude: 0, speed: 1.2, bearing: 0, timestamp: Date.now() };
    this.neighbours.provider.applySimulatedLocation({ lat, lng, ...moment, mode: "gps", gpsValid: true });
  }

  private get walk() {
    const planner = this.session?.planner;
    return planner instanceof WalkingPlanner ? planner : undefined;
  }

  private get ride() {
    const planner = this.session?.planner;
    return planner && "switchLine" in planner ? (planner as RidePlanner) : undefined;
  }

  /** A report that can't be read is dropped. So is what comes from a view whose segment is over. */
  private take(report: string, read: (walk: WalkingPlanner) => void) {
    const { walk } = this;
    if (!walk || !this.guide) return;
    try {
      read(walk);
    } catch (error) {
      log(`${report} 失败 - ${printed(error)}`);
    }
  }

  private record(input: DistributiveOmit<EngineInputRecord, "time">) {
    if (this.inputs.size > 0) this.inputs.tell({ ...input, time: new Date() });
  }

  private inTurn(change: () => Promise<void>) {
    this.changes = this.changes.then(change).catch((error: unknown) => log(`失败 - ${printed(error)}`));
    return this.changes;
  }

  private endSession() {
    const { session } = this;
    if (!session) return;
    if (!session.isEndTold) this.publish("Navigation.Stopped", { journey_id: session.journey.id });
    session.isEndTold = true;
    // From here on nothing is told; a change under way finds this out by itself.
    this.session = undefined;
    session.ending.abort();
    void this.inTurn(async () => {
      await this.endSegment(session);
      this.neighbours.mode.end(this);
      log("session stopped");
    });
  }

  private leaveSegment(segmentIndex: number, reason: string) {
    void this.inTurn(async () => {
      const { session } = this;
      if (session?.index !== segmentIndex) return;
      log(reason);
      await this.startSegment(session, segmentIndex + 1);
    });
  }

  private async startSegment(session: Session, index: number) {
    await this.endSegment(session);
    if (session.ending.signal.aborted) return;
    const segment = session.journey.path.segments[index];
    if (!segment) return this.arrive(session);
    session.index = index;
    if (segment.type === "transit") await this.startRide(session, segment);
    else if (segment.purpose === "stationTransfer") this.tellStationTransfer(session, segment);
    else await this.startWalk(session, segment);
  }

  private async endSegment(session: Session) {
    const { planner } = session;
    for (const end of session.endings.splice(0)) end();
    [session.planner, session.isSdkArrived, session.awaitsTransfer] = [undefined, false, false];
    if (!planner) return;
    [this.guide, this.signalAt] = [undefined, undefined];
    await planner.deactivate();
  }

  private async startWalk(session: Session, planned: Segment) {
    const { provider, amap, config, mode, repeat } = this.neighbours;
    const segment = session.journey.type === "transit" ? await this.withRoute(session, planned) : planned;
    if (session.ending.signal.aborted) return;
    const { index } = session;
    const walk = new WalkingPlanner({
      config,
      emit: (command) => this.forward(session, command),
      reroute: async () => {
        log("reroute requested by planner");
        if (!this.guide) throw new Error("There is no guide");
        await this.guide.recalculateRoute();
      },
      readAloud: () => {
        log("manual broadcast requested by planner");
        this.guide?.readNaviInfoManual().catch(() => {});
      },
      arrived: () => {
        const isLast = index >= session.journey.path.segments.length - 1;
        log(`planner confirmed arrival, isLastSegment=${isLast}`);
        if (isLast) this.arrive(session);
      },
    });
    session.planner = walk;
    walk.setVisibility(this.visibility);
    if (provider.lastLocation) walk.locate(provider.lastLocation);
    let seconds = 0;
    session.endings.push(
      provider.onLocation((location) => {
        this.record({ kind: "location", location });
        walk.locate(location);
      }),
      amap.nativeMapEvents((event) => {
        if (event.type !== "heading") return;
        const reading = parseCompassReading(event);
        this.record({ kind: "compass", reading });
        walk.turnTo(reading.magneticHeading);
      }),
      repeat(1000, () => {
        walk.tick();
        if (++seconds % signalPoll === 0) void this.askForSignal();
      }),
    );
    mode.walk(this);
    walk.activate(segment, index);
    log(`segment #${index} started with WalkingPlanner`);
  }

  /** The walks of a ride's plan have no steps: the map SDK knows them. */
  private async withRoute(session: Session, segment: Segment): Promise<Segment> {
    const { start, end } = segment;
    if (!start || !end) return segment;
    const { signal } = session.ending;
    const ended = new Promise<never[]>((resolve) => signal.addEventListener("abort", () => resolve([])));
    const routes = this.neighbours.amap.calculateWalkingRoutes({
      destinationName: "",
      destination: end,
      origin: start,
    });
    try {
      const [route] = await withTimeLimit(Promise.race([routes, ended]), routeLimit, "The walking route");
      if (!route) return segment;
      const { distance, duration, polyline, steps } = route;
      log(`walking segment enriched, polyline=${polyline.length} pts, steps=${steps.length}`);
      return { ...segment, distance, duration, polyline, steps: steps.map(stepFromRouteStep) };
    } catch (error) {
      log(`walking segment enrich failed - ${printed(error)}`);
      return segment;
    }
  }

  private async startRide(session: Session, segment: Segment) {
    const { createRidePlanner, mode, provider } = this.neighbours;
    mode.ride(this);
    const ride = createRidePlanner?.({
      emit: (command) => this.forward(session, command),
      moveTo: ({ latitude, longitude }) => this.injectGpsPosition(latitude, longitude),
    });
    if (!ride) return;
    session.planner = ride;
    ride.setVisibility(this.visibility);
    session.endings.push(provider.onLocation((location) => ride.locate(location)));
    await ride.activate(segment, session.index);
    log(`segment #${session.index} started with TransitPlanner`);
  }

  private tellStationTransfer(session: Session, { distance: dist }: Segment) {
    const next = session.journey.path.segments[session.index + 1]?.transit;
    log(`station transfer → ${printed(next?.lineName)}`);
    const direction = next && (next.direction || next.terminalName);
    this.tell(session, { type: "transitTransfer", dist, lineName: next?.lineName, direction });
  }

  /** True until the next segment begins. */
  private tell(session: Session, command: GuidanceCommand) {
    const { index } = session;
    this.forward(session, { ...command, later: () => (session.index === index ? command : undefined) });
  }

  private forward(session: Session, command: GuidanceCommand) {
    if (session === this.session) this.commands.tell(command);
  }

  private arrive(session: Session) {
    if (session !== this.session) return;
    if (!session.isEndTold) this.publish("Navigation.Arrived", { journey_id: session.journey.id });
    session.isEndTold = true;
    this.tell(session, { type: "journeyArrived" });
  }

  private async askForSignal() {
    const { guide, signalAt } = this;
    if (!guide || signalAt === undefined || performance.now() - signalAt < signalSilence) return;
    const strength = await guide.getGpsSignalStrength().catch(() => undefined);
    if (strength !== undefined && guide === this.guide) this.onGpsSignalTypeChanged(strength);
  }

  private publish(name: string, data: Values) {
    const last = this.neighbours.provider.lastLocation;
    const event = new DomainEvent(name, { ...data, current_location: last ? { lat: last.lat, lng: last.lng } : null });
    this.neighbours.events
      .publishEvent(event)
      .catch((error: unknown) => log(`publishEvent(${name}) 失败 - ${printed(error)}`));
  }
}

type DistributiveOmit<T, Key extends PropertyKey> = T extends unknown ? Omit<T, Key> : never;
