import type { LatLng } from "../../src/platform/map/engine/geometry.ts";
import { WayLine } from "../../src/navigation/guidance/way/way-line.ts";
import type { EarWalk } from "./ear-walk.ts";

const beyond = (from: LatLng, to: LatLng, times: number) => ({
  latitude: to.latitude + (to.latitude - from.latitude) * times,
  longitude: to.longitude + (to.longitude - from.longitude) * times,
});

const at = (moments: Record<number, (walk: EarWalk) => unknown>) => (walk: EarWalk, second: number) =>
  moments[second]?.(walk);

/** Walks straight on where the way turns first, and doesn't follow a new way until `obeys`. */
function straightOn(walk: EarWalk, second: number) {
  const way = walk.ways[0];
  if (second === 30 && way) {
    const here = walk.phone.position;
    walk.phone.walk([here, beyond(way[0]!, here, 20)]);
  }
}

/** Asks something just before the first corner, and misses it. */
function askAtCorner(walk: EarWalk, second: number) {
  const before = walk.heard.findIndex(({ text }) => /^前方1?\d米，.*转弯/.test(text));
  const asked = walk.marks.get("asked");
  if (asked === undefined && before >= 0) {
    walk.marks.set("asked", second);
    walk.player.recordingBegan();
    const here = walk.phone.position;
    const back = walk.track.at(-6)!;
    walk.phone.walk([here, beyond(back, here, 20)]);
  } else if (asked !== undefined && second === asked + 8) walk.player.recordingEnded();
}

export const mishaps: Record<string, (walk: EarWalk, second: number) => unknown> = {
  nothing: () => {},
  back: at({ 60: ({ phone }) => phone.turnBack(), 120: ({ phone }) => phone.turnBack() }),
  /** The phone thought that it was elsewhere when the way was planned. */
  far: ({ phone, ways, marks }, second) => {
    if (second === 0) {
      const { latitude, longitude } = phone.position;
      phone.moveTo({ latitude: latitude + 0.0007, longitude: longitude + 0.0003 });
    }
    // They go where they are told to.
    if (second === 12 && !marks.has("far")) {
      marks.set("far", second);
      phone.turnTo(undefined);
      phone.walk(ways.at(-1)!);
    }
  },
  phone: at({ 50: ({ phone }) => phone.turnTo(phone.heading + 120), 90: ({ phone }) => phone.turnTo(undefined) }),
  straight: straightOn,
  stubborn: (walk, second) => {
    walk.isObedient = false;
    straightOn(walk, second);
    if (second === 200) walk.phone.walk(walk.ways.at(-1)!);
  },
  stops: at({ 60: ({ phone }) => phone.stop(), 150: ({ phone }) => phone.goAhead() }),
  /** At the first corner or crossing, while the positions waver. */
  waits: (walk, second) => {
    const { phone, marks } = walk;
    phone.drift = 6;
    if (!marks.has("waits") && walk.heard.some(({ text }) => /^前方1?\d米，/.test(text))) {
      marks.set("waits", second);
      phone.stop();
    }
    if (second === (marks.get("waits") ?? 0) + 120) phone.goAhead();
  },
  leap: at({
    60: ({ phone }) => phone.stray(20),
    61: ({ phone }) => phone.stray(0),
    100: ({ phone }) => phone.stray(-20),
    104: ({ phone }) => phone.stray(0),
  }),
  tunnel: at({ 60: ({ phone }) => (phone.hasSatellites = false), 120: ({ phone }) => (phone.hasSatellites = true) }),
  away: at({ 60: (walk) => walk.setFront(false), 100: (walk) => walk.setFront(true) }),
  /** With the phone in a pocket. */
  unseen: (walk, second) => {
    if (second === 26) walk.setFront(false);
    straightOn(walk, second);
  },
  call: at({ 60: ({ player }) => player.interruptionBegan(), 110: ({ player }) => player.interruptionEnded() }),
  question: at({ 60: ({ player }) => player.recordingBegan(), 66: ({ player }) => player.recordingEnded() }),
  corner: askAtCorner,
  /** From before a corner straight across to the street behind it. */
  shortcut: (walk) => {
    if (walk.marks.has("cut") || !walk.heard.some(({ text }) => /^前方(2\d|30)米，.*转弯/.test(text))) return;
    walk.marks.set("cut", walk.second);
    const way = walk.phone.way;
    const here = walk.phone.position;
    const line = new WayLine(way);
    const { along } = line.nearest(here);
    const rest = way.filter((_, i) => line.along[i]! > along + 70);
    walk.phone.walk([here, line.pointAt(along + 70), ...rest]);
  },
  places: (walk, second) => {
    if (second === 12) walk.poi.startPoiAnnouncements();
    if (second === 200) void walk.poi.stopPoiAnnouncements();
  },
  drift: ({ phone }) => void (phone.drift = 8),
  offline: (walk, second) => {
    if (second === 20) walk.isOnline = false;
    straightOn(walk, second);
    if (second === 180) walk.isOnline = true;
  },
  swinging: ({ phone }, second) => second > 30 && phone.turnTo(phone.heading + (second % 2 ? 50 : -50)),
  pocket: ({ phone }, second) => {
    if (second <= 25) return;
    phone.turnTo(undefined);
    phone.turnTo(phone.heading + 110);
  },
  arrived: at({ 60: ({ engine }) => engine.manualArrival() }),
};
