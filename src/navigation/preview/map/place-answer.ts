import type { Shown } from "../../../core/shown.ts";
import type { ScreenReader } from "../../../platform/phone/screen-reader.ts";
import { pause } from "../../../platform/waiting/pause.ts";
import { withTimeLimit } from "../../../platform/waiting/time-limit.ts";
import type { AmapNativeService } from "../../../positioning/amap-native-service.ts";
import type { LocationProvider } from "../../../positioning/location-provider.ts";
import { effectivePoint } from "../../../positioning/map-sdk/location-data.ts";
import { comfortWhileWaiting } from "../../../speech/output/comfort-words.ts";
import type { NavigationTtsHelper } from "../../cues/navigation-tts-helper.ts";
import type { AddressHere } from "../../intent/address-here.ts";
import { placeTextOf, unknownPlace, waitingForPlace } from "../../places/place-text.ts";

export type PlaceAnswerServices = {
  readonly amap: Pick<AmapNativeService, "getOnceLocation" | "reGeocodeWithCoordinate">;
  readonly provider: Pick<LocationProvider, "isLocating">;
  /** For as long as positions come. */
  readonly here: Pick<AddressHere, "getOnceLocation">;
  readonly createVoice: () => NavigationTtsHelper;
  readonly screenReader: ScreenReader;
};

const searchLimit = 10_000;
/** A screen reader first says what was pressed. */
const landing = 1000;
/** Who waits longer hears that the place is being looked for. */
const silence = 1500;

/** Says where the user is when they ask for it on a page, and falls silent with that page. */
export class PlaceAnswer {
  private readonly voice: NavigationTtsHelper;
  private isSearching = false;
  private isOver = false;

  constructor(
    private readonly services: PlaceAnswerServices,
    private readonly page: Shown,
  ) {
    this.voice = services.createVoice();
  }

  async tell() {
    if (this.isSearching) return;
    this.isSearching = true;
    const patience = setTimeout(() => this.say(waitingForPlace), silence);
    const endComfort = comfortWhileWaiting((text) => this.say(text));
    const reading = this.services.screenReader.isOn ? landing : 0;
    const [place] = await Promise.all([this.find(), pause(reading)]);
    clearTimeout(patience);
    endComfort();
    this.isSearching = false;
    if (!place) return this.say(unknownPlace);
    if (this.isHeard) void this.voice.announceCurrentLocation(placeTextOf(place), place.accuracy);
  }

  end() {
    this.isOver = true;
    this.voice.releaseNavigationTts();
  }

  /** The page may have been left while the place was looked for. */
  private get isHeard() {
    return !this.isOver && this.page.isShown;
  }

  private say(text: string) {
    if (this.isHeard) void this.voice.speakNavigationText(text, "nav_instruction", "high");
  }

  private find() {
    return withTimeLimit(this.search(), searchLimit, "The place").catch(() => undefined);
  }

  /** The last position may be that of another place: in a tunnel none comes, though they are wanted. */
  private async search() {
    const { amap, provider, here: followed } = this.services;
    const here = await (provider.isLocating ? followed : amap).getOnceLocation();
    if (!here || here.address) return here;
    const found = await amap.reGeocodeWithCoordinate(effectivePoint(here));
    return found && { ...found, accuracy: here.accuracy };
  }
}
