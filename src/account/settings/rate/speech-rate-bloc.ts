import type { Announcer } from "../../../core/announcer.ts";
import { Bloc } from "../../../core/bloc.ts";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { translateKey } from "../../../core/language/translations.ts";
import type { Shown } from "../../../core/shown.ts";
import type { DeviceSpeechSynthesizer } from "../../../speech/output/device-speech-synthesizer.ts";
import { clamp } from "../../../platform/numbers/clamp.ts";
import { tellNotSaved } from "../../../ui/pieces/snack-bar.ts";

export const slowest = 0.1;
export const fastest = 1;
/** After the last change; who is still looking for a speed doesn't want to be talked to. */
const samplePause = 1500;

type RateServices = {
  readonly config: ConfigManager;
  readonly speech: DeviceSpeechSynthesizer;
  readonly announcer: Announcer;
  /** Whether the slider is before the user. */
  readonly shown: Shown;
};

export type SpeechRateEvent = { type: "rateChosen"; rate: number } | { type: "shownChanged"; isShown: boolean };

/** How fast the app speaks. Each change is stored, and a while after the last one the new speed is heard. */
export class SpeechRateBloc extends Bloc<SpeechRateEvent, { readonly rate: number }> {
  private sampleTimer?: ReturnType<typeof setTimeout>;
  private storing?: Promise<void> | undefined;

  constructor(private readonly services: RateServices) {
    super({ rate: within(services.config.getConfigDomain("voice").rate) });
  }

  override open() {
    const { shown } = this.services;
    this.keep(shown.onChange((isShown) => this.add({ type: "shownChanged", isShown })));
    this.keep(() => this.endSample());
    this.add({ type: "shownChanged", isShown: shown.isShown });
  }

  protected handle(event: SpeechRateEvent) {
    this.endSample();
    if (event.type === "shownChanged") {
      if (event.isShown && !this.storing) this.showStored();
      return;
    }
    this.emit({ rate: within(event.rate) });
    this.storing ??= this.store().finally(() => (this.storing = undefined));
    this.sampleTimer = setTimeout(() => void this.speakSample(), samplePause);
  }

  private get stored() {
    return this.services.config.getConfigDomain("voice").rate;
  }

  private showStored() {
    this.emit({ rate: within(this.stored) });
  }

  /** A finger is faster than the store: of several values that wait, only the newest is written. */
  private async store() {
    const { config, announcer } = this.services;
    try {
      while (this.stored !== this.state.rate) {
        await config.updateConfigDomain("voice", { rate: this.state.rate });
      }
    } catch {
      this.endSample();
      this.showStored();
      tellNotSaved(announcer); // the configuration manager has logged why
    }
  }

  private async speakSample() {
    const timer = this.sampleTimer;
    await this.storing;
    if (timer === this.sampleTimer) this.services.speech.speakText(translateKey("A00205"));
  }

  /** One that waits behind other sentences is taken back, too. */
  private endSample() {
    clearTimeout(this.sampleTimer);
    if (this.sampleTimer === undefined) return;
    delete this.sampleTimer;
    void this.services.speech.stopAndClearQueue();
  }
}

/** In hundredths, as it is told. */
const within = (rate: number) => Math.round(clamp(rate, slowest, fastest) * 100) / 100;
