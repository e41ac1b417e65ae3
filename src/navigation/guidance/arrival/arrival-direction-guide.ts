import { logOf } from "../../../core/print.ts";
import { bearingTo, distanceTo, normalizeAngle } from "../../../positioning/distance-and-bearing.ts";
import { pointOf } from "../../../positioning/known-address.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import { pointPreferringRoute } from "../../../positioning/map-sdk/location-data.ts";
import type { NavigationTtsHelper } from "../../cues/navigation-tts-helper.ts";
import { placeDirection } from "../../../positioning/spoken-measures.ts";
import { SteadyPlace } from "./steady-place.ts";

const log = logOf("ArrivalDirectionGuide");

type Undo = () => void;
type Location = {
  readonly lat: number;
  readonly lng: number;
  readonly accuracy: number;
  /** The same place put onto the way. */
  readonly routeAttached?: { readonly lat: number; readonly lng: number } | undefined;
};

/** What tells the guide where the user is and which way they face. */
export interface ArrivalSenses {
  startCompassUpdates(): Promise<unknown>;
  stopCompassUpdates(): Promise<unknown>;
  onHeading(listener: (magneticHeading: number) => void): Undo;
  onLocation(listener: (location: Location) => void): Undo;
  onStep(listener: () => void): Undo;
  lastKnownLocation(): Location | undefined;
}

type Voice = Pick<NavigationTtsHelper, "speakWhatHolds" | "stopNavigationSpeech" | "releaseNavigationTts">;

/** Returns the way to call it off. */
type Later = (milliseconds: number, act: () => void) => Undo;
const laterOnPage: Later = (milliseconds, act) => {
  const timer = setTimeout(act, milliseconds);
  return () => clearTimeout(timer);
};

type Search = {
  readonly target: LatLng;
  readonly name: string;
  readonly place: SteadyPlace;
  accuracy: number;
  heading?: number;
  /** The heading that last gave reason to speak. */
  lastHeading?: number;
  said?: { readonly direction: string; readonly angle: number; readonly distance: number };
  callOff?: Undo;
  undo: Undo[];
};

/** A burst of news gives one sentence. */
const settling = 200;
const noticeableTurn = 15;
const noticeableMetres = 5;

/** Tells somebody who stands near a place where it lies, as they turn and walk. */
export class ArrivalDirectionGuide {
  private search: Search | undefined;
  private voice: Voice | undefined;
  private isSpeaking = false;

  constructor(
    private readonly senses: ArrivalSenses,
    private readonly createVoice: () => Voice,
    private readonly later = laterOnPage,
  ) {}

  get isRunning() {
    return this.search !== undefined;
  }

  /** It has nothing to say as long as it doesn't know where the user is and which way they face. */
  get isLost() {
    return this.search !== undefined && (!this.search.place.mean || this.search.heading === undefined);
  }

  startArrivalGuide(target: LatLng, name: string, preferRouteAttached = false) {
    if (this.search) {
      log(`已运行，重启 target=${name}`);
      this.stopArrivalGuide();
    }
    const search: Search = { target, name, place: new SteadyPlace(), accuracy: 0, undo: [] };
    this.search = search;
    const { senses } = this;
    void senses.startCompassUpdates();
    const locate = (location: Location) => {
      const preferred = pointPreferringRoute(location, preferRouteAttached);
      if (!preferred) return false;
      const { accuracy } = location;
      const own = pointOf(location);
      // Beside the way, its nearest point isn't where the user is.
      const isThere = distanceTo(own, preferred) <= Math.max(noticeableMetres, accuracy);
      search.accuracy = accuracy;
      search.place.add(isThere ? preferred : own, accuracy);
      return true;
    };
    search.undo = [
      senses.onLocation((location) => {
        if (locate(location)) this.schedule(search);
      }),
      senses.onHeading((heading) => this.turnTo(search, heading)),
      senses.onStep(() => search.place.stepTaken()),
    ];
    const last = senses.lastKnownLocation();
    if (last) locate(last);
    log(`启动，target=${name}, preferRouteAttached=${preferRouteAttached}`);
  }

  /** In a pocket the compass rests, and the walker turns. */
  forgetHeading() {
    delete this.search?.heading;
  }

  stopArrivalGuide() {
    const { search } = this;
    if (!search) return;
    this.search = undefined;
    for (const undo of search.undo) undo();
    search.callOff?.();
    void this.senses.stopCompassUpdates();
    // What was true beside that place isn't true on the way on.
    if (this.isSpeaking) void this.voice?.stopNavigationSpeech();
    log("停止");
  }

  /** For good: gives its voice back, too. */
  closeArrivalGuide() {
    this.stopArrivalGuide();
    this.voice?.releaseNavigationTts();
    this.voice = undefined;
  }

  private turnTo(search: Search, heading: number) {
    search.heading = heading;
    const { lastHeading } = search;
    if (lastHeading !== undefined && Math.abs(normalizeAngle(heading - lastHeading)) < noticeableTurn) return;
    search.lastHeading = heading;
    this.schedule(search);
  }

  private schedule(search: Search) {
    search.callOff?.();
    search.callOff = this.later(settling, () => this.announce(search));
  }

  /** Nothing while a sentence is heard: its end asks again, and what is true by then is said. */
  private announce(search: Search) {
    if (search !== this.search || this.isSpeaking) return;
    const news = this.findNews(search);
    if (news) this.speak(search, news.sentence);
  }

  private findNews({ place, heading, said, target, name, accuracy }: Search) {
    if (!place.mean || heading === undefined) return undefined;
    const metres = distanceTo(place.mean, target);
    const distance = Math.round(metres);
    const angle = bearingTo(place.mean, target) - heading;
    // A compass wavers: on the border between two words the one that was said stays.
    const isAsBefore = said && Math.abs(normalizeAngle(angle - said.angle)) < noticeableTurn;
    const words = isAsBefore && said.direction ? said.direction : placeDirection(angle);
    // So near, the side depends on the error of the position.
    const direction = metres > accuracy ? words : "";
    const isKnown = direction === "" || direction === said?.direction;
    // From afar, few steps are no news.
    const noticeable = Math.max(noticeableMetres, metres / 4);
    if (said && isKnown && Math.abs(distance - said.distance) < noticeable) return undefined;
    const sentence = `${name}${direction && `在您的${direction}`}，距离${distance}米`;
    return { sentence, said: { direction, angle, distance } };
  }

  /** Others may have spoken meanwhile. */
  private wordsNow(search: Search) {
    const news = search === this.search && this.findNews(search);
    if (!news) return "";
    search.said = news.said;
    log(`播报 - ${news.sentence}`);
    return news.sentence;
  }

  private speak(search: Search, sentence: string) {
    this.isSpeaking = true;
    this.voice ??= this.createVoice();
    const ended = (interrupted: boolean) => {
      this.isSpeaking = false;
      // Who didn't hear it out hears with the next news what holds then.
      if (interrupted && search === this.search) delete search.said;
      else if (this.search) this.schedule(this.search);
    };
    this.voice.speakWhatHolds(sentence, () => this.wordsNow(search), {}, ended);
  }
}
