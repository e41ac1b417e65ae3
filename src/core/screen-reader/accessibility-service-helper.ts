import type { Channels } from "../../platform/channels.ts";
import { Listeners } from "../../platform/listeners.ts";
import { jsonMap } from "../configuration/safe-json-parser.ts";
import { logOf } from "../print.ts";
import { printed } from "../printed-form.ts";

const log = logOf("AccessibilityServiceHelper");

export type ScreenReaderState = {
  /** The system's own screen reader is on. */
  readonly talkBackEnabled: boolean;
  /** Another maker's is on. */
  readonly thirdPartyScreenReaderEnabled: boolean;
  /** Where the state came from. */
  readonly source?: string | undefined;
};

const stateChannel = "com.kestrova.app/accessibility_service";
const eventChannel = "com.kestrova.app/accessibility_service_events";
const pluginChannel = "accessibility_service";

const textsOf = (list: unknown) => (Array.isArray(list) ? list.map(printed) : []);

/** Knows which screen readers are on, and asks them for small favours. */
export class AccessibilityServiceHelper {
  private states = new Listeners<ScreenReaderState>();
  private isListening = false;
  private lastState: ScreenReaderState | undefined;
  private lastChangeKey: string | undefined;

  constructor(private readonly channels: Channels) {}

  /** Hears the present state first, then every change. */
  screenReaderStates(listener: (state: ScreenReaderState) => void): () => void {
    if (!this.isListening) this.channels.listen(eventChannel, (event) => this.hear(event));
    this.isListening = true;
    let isWaiting = true;
    const stop = this.states.add((state) => {
      isWaiting = false;
      listener(state);
    });
    // A change that arrives meanwhile is newer than what was asked for.
    void Promise.resolve(this.lastState ?? this.fetchCurrentState()).then((state) => {
      if (isWaiting && state) listener(state);
    });
    return () => {
      isWaiting = false;
      stop();
    };
  }

  async fetchCurrentState(): Promise<ScreenReaderState | undefined> {
    const before = this.lastChangeKey;
    try {
      const [talkBack, thirdParty, ids] = await Promise.all(
        ["isTalkBackEnabled", "isThirdPartyScreenReaderEnabled", "getEnabledServiceIds"].map((method) =>
          this.channels.invoke(stateChannel, method),
        ),
      );
      const state: ScreenReaderState = {
        talkBackEnabled: talkBack === true,
        thirdPartyScreenReaderEnabled: thirdParty === true,
        source: "fetchOnSubscribe",
      };
      log(() => `fetchedState${describe(state, textsOf(ids))}`);
      if (this.lastChangeKey === before) this.lastState = state;
      return state;
    } catch (error) {
      log(() => `fetchCurrentState failed: ${printed(error)}`);
      return undefined;
    }
  }

  /** Hides elements without a label from the screen reader. */
  cleanupUnlabeledElements = () => this.ask("cleanupUnlabeledElements");
  announceScreenChange = (text: string) => this.ask("announceScreenChange", { text });
  /** Puts the screen reader back to its start. */
  resetVoiceOverFocus = () => this.ask("resetVoiceOverFocus");
  focusTopElement = () => this.ask("focusTopElement");
  stopVoiceOver = () => this.ask("stopVoiceOver");
  silenceAndClearFocus = () => this.ask("silenceAndClearFocus");

  private async ask(method: string, args?: unknown) {
    await this.channels.invoke(pluginChannel, method, args).catch(() => {});
  }

  private hear(event: unknown) {
    const map = jsonMap(event) ?? {};
    const state: ScreenReaderState = {
      talkBackEnabled: map["talkBackEnabled"] === true,
      thirdPartyScreenReaderEnabled: map["thirdPartyScreenReaderEnabled"] === true,
      source: map["source"] === undefined || map["source"] === null ? undefined : printed(map["source"]),
    };
    const ids = textsOf(map["serviceIds"]);
    const key = `${state.talkBackEnabled}|${state.thirdPartyScreenReaderEnabled}|${ids.join(",")}`;
    if (key === this.lastChangeKey) return;
    this.lastChangeKey = key;
    log(() => `stateChange${describe(state, ids)}`);
    this.lastState = state;
    this.states.tell(state);
  }
}

const describe = (state: ScreenReaderState, ids: readonly string[]) =>
  `(source=${printed(state.source)}) talkBack=${state.talkBackEnabled}, thirdParty=${state.thirdPartyScreenReaderEnabled}, ids=${printed(ids)}`;
