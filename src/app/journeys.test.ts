import { afterEach, beforeEach, expect, test } from "vitest";
import { AppEventBusService } from "../core/events/app-event-bus-service.ts";
import { ShownPart } from "../core/shown.ts";
import { journeyFromRouteInfo } from "../navigation/guidance/journey/walking-journey.ts";
import { JourneyBloc } from "../navigation/journey/journey-bloc.ts";
import type { JourneyPageServices } from "../navigation/journey/journey-page.tsx";
import { WalkingGuide } from "../navigation/journey/walking/walking-guide.ts";
import { openJourneys } from "../navigation/open-journeys.tsx";
import { SteadyTimers } from "../platform/workers/steady-timers.ts";
import { CompassService } from "../positioning/compass-service.ts";
import { LocationProvider } from "../positioning/location-provider.ts";
import { startTestApp, until } from "./test-app.ts";

type App = Awaited<ReturnType<typeof startTestApp>>;
let app: App;
let events: string[];
let services: JourneyPageServices;

beforeEach(async () => {
  app = await startTestApp();
  services = openJourneys({ get: app.get, registry: app.registry, platform: app.phone.platform });
  events = [];
  app.get(AppEventBusService).eventsOfType("domain", ({ name }) => void events.push(name));
});
afterEach(() => document.body.replaceChildren());

/** A journey with its real engine and the map SDK's view, but for the page around them. */
async function setOut() {
  const { get, phone } = app;
  const { latitude, longitude } = phone.walker.position;
  const destination = { latitude: latitude + 0.001, longitude };
  const origin = { latitude, longitude };
  const route = await app.findWay({ origin, destination, destinationName: "东门" });
  await get(LocationProvider).enableBackgroundLocation();
  const page = new ShownPart();
  page.set(true);
  const engine = services.createEngine();
  const bloc = new JourneyBloc(engine, journeyFromRouteInfo(route), services, page);
  const settings = services.config.getConfigDomain("navigation");
  const guide = new WalkingGuide(phone.platform, engine, bloc, settings, services.later);
  bloc.open();
  return { bloc, engine, guide, element: document.body.appendChild(document.createElement("div")) };
}
type Journey = Awaited<ReturnType<typeof setOut>>;

const hasSaid = (text: string) => until(() => app.spoken().some((sentence) => sentence.startsWith(text)));
const lead = async ({ bloc, guide, element }: Journey) => {
  await until(() => bloc.state.status === "active");
  guide.show(element);
};

test.each<[when: string, reach: (journey: Journey) => Promise<unknown> | void]>([
  ["at once", () => {}],
  ["when its way is looked for", lead],
  ["while the phone turns to the way", async (journey) => [await lead(journey), await hasSaid("开始导航")]],
  [
    "in the background",
    async (journey) => {
      await lead(journey);
      await hasSaid("开始导航");
      app.phone.toBackground();
      await hasSaid("Kestrova持续为你导航");
    },
  ],
  [
    "after its view was lost",
    async (journey) => {
      await lead(journey);
      await hasSaid("开始导航");
      journey.guide.end();
    },
  ],
])("a journey that is ended %s leaves nothing behind", async (_, reach) => {
  const { get, phone } = app;
  const journey = await setOut();
  await reach(journey);
  journey.bloc.add({ type: "EndRequested" });
  journey.guide.end();
  await until(() => journey.bloc.state.status === "ended");
  await hasSaid("导航已结束");
  await until(() => !get(CompassService).isRunning && !get(LocationProvider).isLocating);
  await until(() => get(SteadyTimers)["calls"].size === 0);
  expect(phone.log.filter((line) => line === "LocationProvider: 已关闭后台定位")).toHaveLength(1);
  const began = events.includes("Navigation.Started") ? ["Navigation.Started", "Navigation.Stopped"] : [];
  expect(events).toEqual(began);
  expect(app.spoken().at(-1)).toBe("导航已结束");
});

test("an arrival in a pocket ends the positions; whoever takes the phone out is led to the door", async () => {
  const { get, phone } = app;
  const journey = await setOut();
  await lead(journey);
  await hasSaid("开始导航");
  phone.toBackground();
  journey.engine.manualArrival();
  await hasSaid("您已到达目的地");
  await until(() => phone.log.includes("LocationProvider: 已关闭后台定位"));
  await until(() => !get(CompassService).isRunning && !get(LocationProvider).isLocating);
  phone.toForeground();
  await hasSaid("东门在您的");
  journey.bloc.add({ type: "EndRequested" });
  journey.guide.end();
  await until(() => !get(LocationProvider).isLocating);
});

test("a new journey takes the place of the last one, and keeps its positions", async () => {
  const old = await setOut();
  await lead(old);
  await hasSaid("开始导航");
  const next = await setOut();
  old.guide.end();
  old.bloc.close();
  await lead(next);
  await until(() => events.length === 3);
  expect(events).toEqual(["Navigation.Started", "Navigation.Stopped", "Navigation.Started"]);
  expect(app.get(LocationProvider).isLocating).toBe(true);
  expect(app.phone.log).not.toContain("LocationProvider: 已关闭后台定位");
  next.guide.end();
  next.bloc.close();
  await until(() => !app.get(LocationProvider).isLocating);
});
