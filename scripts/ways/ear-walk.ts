import { defaultNavigationConfig, type NavigationConfig } from "../../src/core/configuration/navigation-config.ts";
import { AppEventBusService } from "../../src/core/events/app-event-bus-service.ts";
import { ShownPart } from "../../src/core/shown.ts";
import { ArrivalDirectionGuide } from "../../src/navigation/guidance/arrival/arrival-direction-guide.ts";
import { JourneyMode } from "../../src/navigation/guidance/engine/journey-mode.ts";
import { journeyOf } from "../../src/navigation/guidance/engine/led-walk-for-tests.ts";
import { NavigationEngineImpl } from "../../src/navigation/guidance/engine/navigation-engine-impl.ts";
import { NavigationTtsHelper } from "../../src/navigation/guidance/navigation-tts-helper.ts";
import { NavigationVibrationHelper } from "../../src/navigation/guidance/navigation-vibration-helper.ts";
import { TransitPlanner } from "../../src/navigation/guidance/ride/transit-planner.ts";
import { JourneyBloc } from "../../src/navigation/journey/journey-bloc.ts";
import { JourneyTurns } from "../../src/navigation/journey/journey-turns.ts";
import { WalkingGuide } from "../../src/navigation/journey/walking/walking-guide.ts";
import { PoiBroadcastService } from "../../src/navigation/places/along-the-way/poi-broadcast-service.ts";
import { provideSpeechEngine, type SpeechReport } from "../../src/platform/browser/sound/speech-engine-channel.ts";
import { MethodChannels } from "../../src/platform/channels.ts";
import type { LatLng } from "../../src/platform/map/engine/geometry.ts";
import type { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapCalls } from "../../src/platform/map/engine/map-worker.ts";
import { GuidedWalk } from "../../src/platform/map/guide/guided-walk.ts";
import { walkNaviChannel } from "../../src/platform/map/guide/walk-navi-channel.ts";
import { MapSdk } from "../../src/platform/map/sdk/map-sdk.ts";
import type { HeadingSource } from "../../src/platform/map/sdk/position-source.ts";
import { WalkingPhone } from "../../src/platform/map/walk/walking-phone.ts";
import { repeatOnPage } from "../../src/platform/workers/steady-timers.ts";
import { AmapNativeService } from "../../src/positioning/amap-native-service.ts";
import { bearingTo, distanceTo, normalizeAngle } from "../../src/positioning/distance-and-bearing.ts";
import { LocationProvider } from "../../src/positioning/location-provider.ts";
import { SpeechPlayer } from "../../src/speech/output/speech-player.ts";
import { DeviceSpeechSynthesizer } from "../../src/speech/output/device-speech-synthesizer.ts";
import { VibrateService } from "../../src/speech/sounds/vibrate-service.ts";
import type { VirtualTime } from "./virtual-time.ts";

export type Heard = {
  readonly text: string;
  readonly from: number;
  to: number;
  state: string;
  readonly real: LatLng;
  /** Metres that they walked meanwhile. */
  walked: number;
};

/** Somebody who is led through the town and does what they hear. */
export class EarWalk {
  readonly heard: Heard[] = [];
  readonly lines: string[] = [];
  readonly phone: WalkingPhone;
  readonly ways: (readonly LatLng[])[] = [];
  readonly engine: NavigationEngineImpl;
  readonly bloc: JourneyBloc;
  readonly player: SpeechPlayer;
  readonly provider: LocationProvider;
  /** How the phone is held, in degrees off where its owner goes; `undefined` while something else turns it. */
  held: number | undefined = 0;
  /** Takes each new way as soon as it has come. */
  isObedient = true;
  second = 0;
  metres = 0;
  /** For what happens on the way: when it began. */
  readonly marks = new Map<string, number>();
  /** Where they really were, each second. */
  readonly track: LatLng[] = [];
  guide: GuidedWalk | undefined;
  readonly page = new ShownPart();
  private readonly start: number;
  private readonly channels = new MethodChannels();
  private readonly frontListeners = new Set<(isShown: boolean) => void>();
  isInFront = true;
  isOnline = true;
  readonly poi: PoiBroadcastService;

  constructor(
    readonly map: MapEngine,
    from: LatLng,
    readonly to: LatLng,
    private readonly time: VirtualTime,
    config: Partial<NavigationConfig> = {},
  ) {
    this.start = time.now;
    const { channels } = this;
    const calls = new Proxy(
      {},
      {
        get:
          (_, name: string) =>
          async (...args: unknown[]) => {
            await new Promise((resolve) => setTimeout(resolve, 20));
            return (map as never as Record<string, (...args: unknown[]) => unknown>)[name]!(...args);
          },
      },
    ) as MapCalls;
    this.phone = new WalkingPhone(from, calls);
    // In a pocket the compass rests.
    const headings: HeadingSource = (hear) => this.phone.headings((heading) => this.isInFront && hear(heading));
    new MapSdk(calls, this.phone.positions, headings).provide(channels);
    channels.provide("native_haptics", {
      impactFeedback: () => {},
      continuousVibration: ({ duration }: { duration: number }) => this.line(`    ~${duration}`),
      workingFeedback: () => {},
    });
    provideSpeechEngine(
      channels,
      { say: (text, { rate }, report) => this.say(text, rate, report), voices: async () => [] },
      [],
    );
    this.player = new SpeechPlayer(channels, {
      ...{ isInitialized: () => true, initialize: async () => {}, engine: () => undefined },
      ...{ rate: () => 0.5, followRate: async () => {} },
    });
    const owner = {
      enqueue: (item: never) => this.player.enqueue(item),
      removeInstanceItems: (id: string) => this.player.removeInstanceItems(id),
      stopAllInstances: (id: string) => this.player.stopAll(id).then(() => {}),
    };
    let ids = 0;
    const createSpeaker = () => new NavigationTtsHelper(new DeviceSpeechSynthesizer(`${++ids}`, owner));
    const navigation = { ...defaultNavigationConfig, ...config };
    const configs = { getConfigDomain: () => navigation, watchConfigDomain: () => () => {} } as never;
    const amap = new AmapNativeService(channels, "");
    const isInFront = () => this.isInFront;
    const app = {
      get isShown() {
        return isInFront();
      },
      onChange: (hear: (isShown: boolean) => void) => {
        this.frontListeners.add(hear);
        return () => void this.frontListeners.delete(hear);
      },
    };
    this.provider = new LocationProvider(amap, app);
    this.provider.subscribeNativeLocation();
    const { provider } = this;
    const events = new AppEventBusService();
    events.initialise();
    this.poi = new PoiBroadcastService({
      amap,
      provider,
      config: configs,
      createVoice: createSpeaker,
      repeat: repeatOnPage,
    });
    this.engine = new NavigationEngineImpl({
      ...{ amap, config: configs, events, provider },
      mode: new JourneyMode(
        provider,
        { setCompassNavigationActive: () => void amap.startCompassUpdates() },
        this.poi,
        configs,
        app,
      ),
      repeat: repeatOnPage,
      createRidePlanner: (ride) => new TransitPlanner({ ...ride, config: configs, repeat: repeatOnPage }),
    });
    const later = (milliseconds: number, act: () => void) => {
      const timer = setTimeout(act, milliseconds);
      return () => clearTimeout(timer);
    };
    const senses = {
      startCompassUpdates: () => amap.startCompassUpdates(),
      stopCompassUpdates: () => Promise.resolve(),
      onHeading: (hear: (heading: number) => void) =>
        amap.nativeMapEvents((event) => event.type === "heading" && hear(event["magneticHeading"] as number)),
      onLocation: (hear: never) => provider.onLocation(hear),
      onStep: (hear: () => void) => {
        const timer = setInterval(() => this.phone.isWalking && hear(), 550);
        return () => clearInterval(timer);
      },
      lastKnownLocation: () => provider.lastLocation,
    };
    const [route] = map.routes(from, to, { most: 1 });
    this.page.set(true);
    this.bloc = new JourneyBloc(
      this.engine,
      journeyOf(route!, from, to),
      {
        ...{ config: configs, createSpeaker, later, app },
        turns: new JourneyTurns(provider),
        speech: {
          speakText: (text) => void createSpeaker().speakNavigationText(text),
          stopAllSpeech: () => this.player.stopAll("user").then(() => {}),
        },
        createVibration: () => new NavigationVibrationHelper(new VibrateService(channels)),
        createArrivalGuide: () => new ArrivalDirectionGuide(senses as never, createSpeaker, later),
      },
      this.page,
    );
    const views = { show: () => ({ id: 1, remove: () => {} }) };
    const plan = async (at: LatLng) =>
      this.isOnline ? (await calls.routes(at, to, { most: 1, fromHere: true }))[0] : undefined;
    channels.provide(walkNaviChannel(1), {
      startNavigation: () => {
        this.guide = new GuidedWalk(from, {
          positions: this.phone.positions,
          plan,
          onRoute: ({ polyline }) => {
            this.ways.push(polyline);
            this.line(`    new way`);
            if (this.ways.length > 1 && this.isObedient) this.phone.walk(polyline);
          },
          onFix: () => {},
          tell: (name, values) => void channels.callApp(walkNaviChannel(1), name, values),
        });
        this.guide.begin();
        return true;
      },
      stopNavigation: () => this.guide?.end(),
      recalculateRoute: () => this.guide?.recalculate(),
      manualArrival: () => this.guide?.guide.arrive(),
      readNaviInfoManual: () => this.guide?.guide.readAloud(),
      getGpsSignalStrength: () => this.guide?.guide.strength ?? null,
    } as never);
    if (process.env["COMMANDS"]) {
      this.engine.onCommand(({ type, dist, dev, stage, routeRemain }) => {
        if (type !== "stateUpdated")
          this.line(`      > ${type} ${dist?.toFixed(0) ?? ""} ${dev?.toFixed(0) ?? ""} ${stage} ${routeRemain}`);
      });
    }
    this.bloc.open();
    let view: WalkingGuide | undefined;
    this.bloc.subscribe(({ status }) => {
      if (status !== "active" || view) return;
      view = new WalkingGuide({ views, channels } as never, this.engine, this.bloc, navigation, later);
      view.show({} as HTMLElement);
    });
  }

  setFront(isShown: boolean) {
    this.isInFront = isShown;
    this.page.set(isShown);
    for (const hear of this.frontListeners) hear(isShown);
    if (isShown) void this.player.resumed();
  }

  line(text: string) {
    this.lines.push(
      `${this.seconds.toFixed(1).padStart(6)} ${Math.round(this.metres).toString().padStart(4)} m ${text}`,
    );
  }

  get seconds() {
    return (this.time.now - this.start) / 1000;
  }

  /** Until they have arrived and stood there for a while, or for good. */
  async hear(happens: (walk: EarWalk, second: number) => unknown = () => {}, most = 1500) {
    let arrivedAt: number | undefined;
    this.phone.turnTo(0);
    let setOut = false;
    let last = this.phone.position;
    for (this.second = 0; this.second < most; this.second++) {
      if (!setOut && (this.heard.some(({ text }) => text === "方向正确") || this.second === 20)) {
        setOut = true;
        this.phone.walk(this.ways[0]!);
        this.phone.turnTo(undefined);
      } else if (
        !setOut &&
        this.ways[0] &&
        this.heard.some(({ text, state }) => text.startsWith("开始") && state === "done")
      ) {
        // They turn on the spot, at 45° a second.
        const line = this.ways[0];
        const wanted = bearingTo(line[0]!, line.find((at) => distanceTo(at, line[0]!) > 3) ?? line[1]!);
        const turn = normalizeAngle(wanted - this.phone.heading);
        this.phone.turnTo(this.phone.heading + Math.max(-45, Math.min(45, turn)));
      }
      happens(this, this.second);
      await this.time.pass(1000);
      const here = this.phone.position;
      this.track.push(here);
      this.metres += distanceTo(last, here);
      last = here;
      if (this.bloc.state.arrived) arrivedAt ??= this.second;
      if (arrivedAt !== undefined && this.second > arrivedAt + 40) break;
    }
    this.bloc.close();
    await this.time.pass(2000);
    this.player.stopAll().catch(() => {});
  }

  private say(text: string, _rate: number, report: (report: SpeechReport) => void) {
    const entry: Heard = {
      text,
      from: this.seconds,
      to: 0,
      state: "speaking",
      real: this.phone.position,
      walked: 0,
    };
    this.heard.push(entry);
    this.line(`“${text}”`);
    const place = this.lines.length - 1;
    const end = (state: string) => {
      if (entry.state !== "speaking") return;
      entry.state = state;
      entry.to = this.seconds;
      entry.walked = distanceTo(entry.real, this.phone.position);
      this.lines[place] +=
        ` … ${entry.to.toFixed(1)} (${Math.round(this.metres)} m)${state === "done" ? "" : ` ${state}`}`;
    };
    const starting = setTimeout(() => report({ type: "started" }), 50);
    const ending = setTimeout(() => (end("done"), report({ type: "done" })), 300 + text.length * 180);
    return () => {
      clearTimeout(starting);
      clearTimeout(ending);
      end("STOPPED");
    };
  }
}
