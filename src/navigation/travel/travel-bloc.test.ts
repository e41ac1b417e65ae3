import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultNavigationConfig } from "../../core/configuration/navigation-config.ts";
import { DebugService } from "../../core/debug-service.ts";
import { setTranslations } from "../../core/language/translations.ts";
import { ShownPart } from "../../core/shown.ts";
import { MethodChannels, type NativeMethods } from "../../platform/channels.ts";
import { Listeners } from "../../platform/listeners.ts";
import { randomFrom } from "../../platform/numbers/test-random.ts";
import { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { CompassService } from "../../positioning/compass-service.ts";
import { LocationProvider } from "../../positioning/location-provider.ts";
import type { StayedHere } from "../../positioning/stayed-here.ts";
import type { SpeechEndListener } from "../../speech/output/device-speech-synthesizer.ts";
import { NativeMapOperations } from "../../ui/map/native-map-operations.ts";
import { describePlace } from "./describe-place.ts";
import { TravelBloc, type TravelServices } from "./travel-bloc.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A point on a long street that runs north, by its metres. */
const at = (metres: number) => ({ latitude: 31 + metres / 111_195, longitude: 120 });
/** The address of a house there tells where it stands. */
const houseAt = (metres: number) => ({
  ...at(metres),
  address: `望澜市溪桥区长街${Math.round(metres)}号`,
  district: "溪桥区",
});
const metresOf = ({ latitude }: { latitude: number }) => (latitude - 31) * 111_195;

function start(methods: NativeMethods = {}, permission = "granted") {
  const channels = new MethodChannels();
  const running = { location: 0, compass: 0 };
  const change = (device: keyof typeof running, by: number) => () => ((running[device] += by), true);
  channels.provide("amap_native", {
    initialize: () => true,
    getSystemCachedLocation: () => null,
    reGeocodeWithCoordinate: () => null,
    reGeocodeWithCachedLocation: () => null,
    startLocation: change("location", 1),
    stopLocation: change("location", -1),
    startCompassUpdates: change("compass", 1),
    stopCompassUpdates: change("compass", -1),
    ...methods,
  });
  let send: (event: unknown) => void = () => {};
  channels.provideEvents("amap_native_events", (way) => ((send = way), () => {}));

  const app = new ShownPart();
  const tab = new ShownPart(app);
  const page = new ShownPart(tab);
  for (const part of [app, tab, page]) part.set(true);
  const amap = new AmapNativeService(channels, "");
  /** Whether the phone feels that its owner rests. */
  const stayed = { isSo: false, begin: () => {}, end: () => {} };
  const provider = new LocationProvider(amap, app, stayed as unknown as StayedHere);
  provider.subscribeNativeLocation();
  const said: string[] = [];
  const endings: SpeechEndListener[] = [];
  const speak = async (text: string, ended?: SpeechEndListener) => {
    said.push(text);
    if (ended) endings.push(ended);
  };
  const voice = {
    speakNavigationText: (text: string, _: unknown, __: unknown, ended?: SpeechEndListener) => speak(text, ended),
    announceCurrentLocation: (place: string, accuracy: number, ended?: SpeechEndListener) =>
      speak(`当前位于${place}附近，定位误差${accuracy}米`, ended),
    stopNavigationSpeech: async () => endings.splice(0).forEach((end) => end(true, "cutOff")),
    releaseNavigationTts: () => {},
  };
  const phone = { isQuiet: true, isReaderOn: false, permission };
  const quiet = new Listeners<void>();
  const online = new Listeners<unknown>();
  const config = { getConfigDomain: () => defaultNavigationConfig, watchConfigDomain: () => () => {} };
  const askForPermissions = vi.fn(async () => {});
  const debug = new DebugService();
  const openings = new Set<() => string | undefined>();
  const services = {
    speech: { openings, speakText: (text: string) => void said.push(text) },
    provider,
    amap,
    config,
    debug,
    maps: new NativeMapOperations(channels),
    compass: new CompassService(amap, config as never, () => voice as never),
    permissions: { status: async (type: string) => (type === "location" ? phone.permission : "granted") },
    connectivity: { onChange: online.add },
    screenReader: {
      get isOn() {
        return phone.isReaderOn;
      },
    },
  } as unknown as TravelServices;
  const bloc = new TravelBloc(services, {
    shown: page,
    tab,
    voice: voice as never,
    askForPermissions,
    isQuiet: () => phone.isQuiet,
    onQuietChange: quiet.add,
  });
  bloc.open();
  const fix = async (metres: number, more: object = {}) => {
    send({ type: "location", accuracy: 8, timestamp: Date.now(), ...at(metres), ...more });
    await vi.advanceTimersByTimeAsync(10);
  };
  const heard = () => endings.splice(0).forEach((end) => end(false, "heard"));
  const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
  return {
    bloc,
    debug,
    app,
    tab,
    page,
    phone,
    quiet,
    openings,
    said,
    heard,
    fix,
    wait,
    running,
    askForPermissions,
    stayed,
  };
}

test("the first sentence waits for where the user is now, and is said once", async () => {
  const { bloc, page, openings, said, heard, fix, wait } = start({
    getSystemCachedLocation: () => ({ ...houseAt(5000), timestamp: Date.now() - 200_000 }),
  });
  await wait(10);
  expect(bloc.state.location).toMatchObject({ lat: at(5000).latitude });
  await fix(4000, { ...houseAt(4000), timestamp: Date.now() - 60_000 });
  expect([said, describePlace(bloc.state)]).toEqual([[], "正在获取位置，请稍候"]);
  await fix(0, { ...houseAt(0), address: "望澜市溪桥区长街0号附近" });
  expect([said, describePlace(bloc.state)]).toEqual([["当前位于长街0号附近"], "长街0号附近"]);
  heard();
  await fix(300, houseAt(300));
  page.set(false);
  page.set(true);
  await fix(310, houseAt(310));
  expect(said).toEqual(["当前位于长街0号附近", "当前位于长街300号附近"]);
  heard();
  page.set(false);
  page.set(true);
  await fix(311, houseAt(311));
  expect(said).toHaveLength(2);

  bloc.add({ type: "TravelPlaceAsked" });
  expect(said.at(-1)).toBe("当前位于长街311号附近，定位误差8米");
  heard();

  // A link has brought the user back, and that is still to be told.
  await fix(600, houseAt(600));
  page.set(false);
  openings.add(() => {
    openings.clear();
    return "已打开导航";
  });
  page.set(true);
  await fix(601, houseAt(600));
  expect(said.slice(-2)).toEqual(["已打开导航", "当前位于长街600号附近"]);
});

test("it speaks neither behind another page nor into the microphone, and counts when it was heard", async () => {
  const { page, phone, quiet, said, heard, fix, wait } = start();
  phone.isReaderOn = true;
  await wait(10);
  await fix(0, houseAt(0));
  await wait(1000);
  page.set(false);
  await wait(5000);
  phone.isQuiet = false;
  page.set(true);
  await fix(1, houseAt(1));
  await wait(3000);
  expect(said).toEqual([]);
  phone.isQuiet = true;
  quiet.tell();
  await wait(2010);
  expect(said).toEqual(["当前位于长街1号附近"]);
  // Cut off because the user looked elsewhere.
  page.set(false);
  page.set(true);
  await fix(2, houseAt(2));
  await wait(2000);
  expect(said).toHaveLength(2);
  heard();
  await fix(3, houseAt(3));
  await wait(3000);
  expect(said).toHaveLength(2);
});

test("what is missing is asked for once, when the page is shown, and the page goes on by itself", async () => {
  setTranslations({ A00211: "需要开启{permission}，才能{action}" });
  const { bloc, tab, page, phone, said, fix, wait, running, askForPermissions } = start({}, "denied");
  page.set(false);
  tab.set(false);
  await wait(10);
  expect([bloc.state.permissionMissing, askForPermissions.mock.calls.length]).toEqual([true, 0]);
  tab.set(true);
  page.set(true);
  await wait(500);
  expect(askForPermissions).toHaveBeenCalledTimes(1);
  // Whoever comes from the page that has told them needn't hear it again at once.
  expect(bloc.state).toMatchObject({
    missingPermissions: ["定位权限"],
    permissionPrompted: true,
    hasJustRefused: true,
  });
  expect(running.location).toBe(0);
  bloc.add({ type: "TravelPlaceAsked" });
  expect(said).toEqual(["需要开启定位权限，才能知道您在哪里"]);

  page.set(false);
  expect(bloc.state.hasJustRefused).toBe(false);
  phone.permission = "granted";
  page.set(true);
  await wait(10);
  await fix(0, houseAt(0));
  expect([running.location, said.at(-1)]).toEqual([1, "当前位于长街0号附近"]);
  expect(askForPermissions).toHaveBeenCalledTimes(1);
});

test("a long press on the map moves a developer, as long as they are one", async () => {
  const { bloc, debug, fix, wait } = start({ reGeocodeWithCoordinate: (point: never) => houseAt(metresOf(point)) });
  const press = async () => {
    bloc.add({ type: "TravelMapLongPressed", at: at(900) });
    await wait(10);
    await fix(2, houseAt(2));
    return describePlace(bloc.state);
  };
  await wait(10);
  await fix(1, houseAt(1));
  expect(await press()).toBe("长街2号附近");
  debug.setDeveloperMode(true);
  expect(await press()).toBe("长街900号附近");
  debug.setDeveloperMode(false);
  await fix(3, houseAt(3));
  expect(describePlace(bloc.state)).toBe("长街3号附近");
});

test("an address that nobody knows is asked for seven times, and anew somewhere else", async () => {
  const asked: number[] = [];
  const { fix, wait } = start({
    reGeocodeWithCoordinate: (point: never) => {
      asked.push(Math.round(metresOf(point)));
      return houseAt(metresOf(point) + 121);
    },
  });
  await wait(10);
  for (let second = 0; second < 200; second++) {
    await fix(second / 10);
    await wait(990);
  }
  expect(asked).toHaveLength(7);
  await fix(100);
  expect(asked).toHaveLength(7);
  await fix(130);
  expect(asked.slice(7)).toEqual([130]);
});

test("whoever wants to know where they are hears why nobody can say it, and is owed the place when it comes", async () => {
  setTranslations({ A00166: "请稍等" });
  let knows = false;
  const { bloc, app, page, said, heard, fix, wait } = start({
    reGeocodeWithCoordinate: (point: never) => (knows ? houseAt(metresOf(point)) : null),
  });
  await wait(10);
  await fix(0);
  await wait(6000);
  const noAddress = "查不到这里的地址";
  expect([said.splice(0), describePlace(bloc.state)]).toEqual([[noAddress], noAddress]);
  bloc.add({ type: "TravelPlaceAsked" });
  await wait(10);
  expect(said.splice(0)).toEqual(["正在获取位置，请稍候", noAddress]);
  page.set(false);
  page.set(true);
  await wait(4000);
  knows = true;
  await wait(5000);
  expect(said.splice(0)).toEqual(["当前位于长街0号附近"]);
  heard();

  // No satellites: what was told on the last visit is told anew.
  await wait(70_000);
  expect(said.splice(0)).toEqual(["没有定位信号，请到开阔的地方"]);
  app.set(false);
  await wait(1000);
  app.set(true);
  await wait(6000);
  expect([said.splice(0), describePlace(bloc.state)]).toEqual([["正在获取位置，请稍候"], "正在获取位置，请稍候"]);
  bloc.add({ type: "TravelPlaceAsked" });
  await wait(10_000);
  expect(said.splice(0)).toEqual(["正在获取位置，请稍候", "请稍等", "请稍等", "请稍等", "无法获取当前位置"]);
  await fix(0, houseAt(0));
  expect(said.splice(0)).toEqual(["当前位于长街0号附近，定位误差8米"]);
});

test("who stands still indoors keeps their address, and hears that there is none when they have left", async () => {
  const { bloc, stayed, said, heard, fix, wait } = start();
  await wait(10);
  await fix(0, houseAt(0));
  heard();
  stayed.isSo = true;
  await wait(300_000);
  expect([said.splice(0), describePlace(bloc.state)]).toEqual([["当前位于长街0号附近"], "长街0号附近"]);
  stayed.isSo = false;
  await wait(1000);
  const noSignal = "没有定位信号，请到开阔的地方";
  expect([said, describePlace(bloc.state)]).toEqual([[noSignal], noSignal]);
});

test("a hundred switches of the tab, the screen and the permission leave one subscription, and none behind", async () => {
  const { tab, app, page, phone, fix, wait, running } = start();
  const random = randomFrom(7);
  for (let time = 0; time < 100; time++) {
    const [part] = [tab, app, page].slice(Math.floor(random() * 3));
    phone.permission = random() < 0.3 ? "permanentlyDenied" : "granted";
    part!.set(random() < 0.5);
    if (random() < 0.5) await wait(random() * 400);
    expect(running.location + running.compass).toBeLessThanOrEqual(2);
  }
  phone.permission = "granted";
  for (const part of [app, tab, page]) part.set(false);
  await wait(1000);
  expect(running).toEqual({ location: 0, compass: 0 });
  for (const part of [app, tab, page]) part.set(true);
  await wait(1000);
  await fix(0);
  expect(running).toEqual({ location: 1, compass: 1 });
  // A page over this one needs them, too.
  page.set(false);
  await wait(1000);
  expect(running).toEqual({ location: 1, compass: 1 });
});

test("on no ride an address is said or read that lies farther than 120 m away, and the right one comes soon", async () => {
  const random = randomFrom(28);
  const services: Record<string, (metres: number) => unknown> = {
    prompt: houseAt,
    slow: (metres) => new Promise((resolve) => setTimeout(() => resolve(houseAt(metres)), 4000)),
    silent: () => new Promise(() => {}),
    astray: (metres) => houseAt(metres - 121),
  };
  for (const [name, service] of Object.entries(services)) {
    const reGeocodeWithCoordinate = (point: never) => service(metresOf(point));
    const { bloc, app, said, heard, fix, wait } = start({ reGeocodeWithCoordinate });
    let metres = 0;
    let speed = 0;
    let secondsWithout = 0;
    let read = 0;
    for (let second = 0; second < 200; second++) {
      if (random() < 0.05) speed = [0, 1.4, 6, 15][Math.floor(random() * 4)]!;
      if (random() < 0.05) app.set(!app.isShown);
      metres += speed;
      if (app.isShown) await fix(metres, { speed, ...(random() < 0.05 && houseAt(metres)) });
      const text = app.isShown ? describePlace(bloc.state) : "";
      for (const [, house] of [...said.splice(0), text].join().matchAll(/长街(-?\d+)号/g)) {
        expect(Math.abs(Number(house) - metres), `${name} ${second}`).toBeLessThanOrEqual(120.5);
        read++;
      }
      secondsWithout = app.isShown && !text.includes("长街") ? secondsWithout + 1 : 0;
      if (name === "prompt" || name === "slow") expect(secondsWithout, `${name} ${second}`).toBeLessThan(10);
      heard();
      await wait(990);
    }
    expect(read).toBeGreaterThan(10);
    bloc.close();
  }
});

test("positions stay live when the phone's clock is set back", async () => {
  const { bloc, fix } = start();
  await fix(0, houseAt(0));
  await fix(300, { ...houseAt(300), timestamp: Date.now() - 3_600_000 });
  expect([bloc.state.isLive, describePlace(bloc.state)]).toEqual([true, "长街300号附近"]);
});
