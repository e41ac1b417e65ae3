import { Listeners } from "../platform/listeners.ts";

/** Whether something is before the user now: the app in front, its tab chosen, its page on top. Dialogs hide nothing. */
export interface Shown {
  readonly isShown: boolean;
  /** Hears each change. */
  readonly onChange: (listener: (isShown: boolean) => void) => () => void;
}

/** For what no page and no tab can hide. */
export const alwaysShown: Shown = { isShown: true, onChange: () => () => {} };

/** A part of something larger: shown only while that is. */
export class ShownPart implements Shown {
  private isOn = false;
  private told = false;
  private readonly listeners = new Listeners<boolean>();
  private leaveWhole = () => {};

  constructor(private readonly whole: Shown = alwaysShown) {}

  get isShown() {
    return this.isOn && this.whole.isShown;
  }

  set(isOn: boolean) {
    this.isOn = isOn;
    this.tell();
  }

  onChange = (listener: (isShown: boolean) => void) => {
    if (this.listeners.size === 0) {
      this.told = this.isShown;
      this.leaveWhole = this.whole.onChange(() => this.tell());
    }
    const leave = this.listeners.add(listener);
    return () => {
      leave();
      if (this.listeners.size === 0) this.leaveWhole();
    };
  };

  private tell() {
    const { isShown } = this;
    if (isShown === this.told) return;
    this.told = isShown;
    this.listeners.tell(isShown);
  }
}

/** Several parts in one place, of which one at most is shown. The old one hears that it is hidden before the new one comes. */
export class ShownChoice<Name> {
  private readonly parts = new Map<Name, ShownPart>();
  private chosen: Name | undefined;

  constructor(private readonly whole: Shown = alwaysShown) {}

  of(name: Name): ShownPart {
    let part = this.parts.get(name);
    if (!part) this.parts.set(name, (part = new ShownPart(this.whole)));
    return part;
  }

  choose(name: Name | undefined) {
    if (name === this.chosen) return;
    const old = this.chosen;
    this.chosen = name;
    if (old !== undefined) this.of(old).set(false);
    // Whoever heard of the end may have led the user on.
    if (name !== undefined && name === this.chosen) this.of(name).set(true);
  }
}

/** Begins whenever it is shown, also if it is so now, and ends with it. Returns the way to stop for good. */
export function whileShown(shown: Shown, begin: () => (() => void) | void): () => void {
  let end: (() => void) | void = undefined;
  const follow = (isShown: boolean) => {
    const ending = end;
    end = undefined;
    ending?.();
    if (isShown) end = begin();
  };
  const leave = shown.onChange(follow);
  if (shown.isShown) follow(true);
  return () => {
    leave();
    follow(false);
  };
}
