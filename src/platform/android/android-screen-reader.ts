import type { MethodChannels } from "../channels.ts";
import { Listeners } from "../listeners.ts";
import type { ScreenReader } from "../phone/screen-reader.ts";

type State = { readonly talkBackEnabled: boolean; readonly thirdPartyScreenReaderEnabled: boolean };

/** Whoever speaks counts: the system's own screen reader, or another maker's. */
export class AndroidScreenReader implements ScreenReader {
  private readonly changes = new Listeners<boolean>();

  constructor(
    channels: MethodChannels,
    public isOn: boolean,
  ) {
    channels.listen("com.kestrova.app/accessibility_service_events", (event) => {
      const { talkBackEnabled, thirdPartyScreenReaderEnabled } = event as State;
      const isOn = talkBackEnabled || thirdPartyScreenReaderEnabled;
      if (isOn === this.isOn) return;
      this.isOn = isOn;
      this.changes.tell(isOn);
    });
  }

  readonly onChange = this.changes.add;
}
