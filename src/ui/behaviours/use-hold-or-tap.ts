import { useEffect, useRef, type KeyboardEvent, type MouseEvent, type PointerEvent, type RefObject } from "react";

type HoldOrTapHandlers = {
  onTap: () => void;
  onHoldStart: () => void;
  /** Where the finger is, from where it came down. */
  onHoldMove: (x: number, y: number) => void;
  /** Cancelled when the hold was taken away: by a second finger, the system, or because the control has gone. */
  onHoldEnd: (isCancelled: boolean) => void;
  /** How long a finger rests until it holds, in milliseconds. */
  holdDelay?: number;
};

type Press = {
  readonly x: number;
  readonly y: number;
  readonly isByKey: boolean;
  timer: ReturnType<typeof setTimeout>;
  isHeld: boolean;
  readonly onHoldEnd: HoldOrTapHandlers["onHoldEnd"];
  readonly stopWatching: () => void;
};

/** A finger that has moved farther by then neither taps nor holds. */
const slop = 18;

/** By the window: the control may vanish under the finger, and then nobody else hears that it was lifted. */
function watchFinger(ended: (isCancelled: boolean) => void) {
  const watch = new AbortController();
  addEventListener("pointerup", ({ isPrimary }) => isPrimary && ended(false), watch);
  addEventListener("pointercancel", ({ isPrimary }) => isPrimary && ended(true), watch);
  return () => watch.abort();
}

function endPress(press: RefObject<Press | undefined>, isCancelled: boolean) {
  const ended = press.current;
  press.current = undefined;
  clearTimeout(ended?.timer);
  ended?.stopWatching();
  if (ended?.isHeld) ended.onHoldEnd(isCancelled);
}

/** A control that does one thing when it is tapped and another while it is held, also when the finger slides off it. */
export function useHoldOrTap(handlers: HoldOrTapHandlers) {
  const { onTap, onHoldStart, onHoldMove, onHoldEnd, holdDelay = 500 } = handlers;
  const press = useRef<Press>(undefined);
  /** Whether the click that follows a press is a tap. */
  const isTap = useRef(true);

  const begin = (x: number, y: number, isByKey = false) => {
    end(true);
    isTap.current = true;
    const begun: Press = {
      x,
      y,
      isByKey,
      isHeld: false,
      onHoldEnd,
      stopWatching: watchFinger((isCancelled) => end(isCancelled)),
      timer: setTimeout(() => {
        begun.isHeld = true;
        isTap.current = false;
        onHoldStart();
      }, holdDelay),
    };
    press.current = begun;
  };
  const end = (isCancelled: boolean) => endPress(press, isCancelled);
  useEffect(() => () => endPress(press, true), []);
  const giveUp = () => {
    if (press.current?.isHeld) return;
    end(true);
    isTap.current = false;
  };

  const isPressKey = ({ key }: KeyboardEvent) => key === " " || key === "Enter";
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      if (!event.isPrimary) return giveUp(); // two fingers zoom
      if (event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      begin(event.clientX, event.clientY);
    },
    onPointerMove: ({ isPrimary, clientX, clientY }: PointerEvent) => {
      const { current } = press;
      if (!current || !isPrimary) return;
      const [x, y] = [clientX - current.x, clientY - current.y];
      if (current.isHeld) onHoldMove(x, y);
      else if (Math.hypot(x, y) > slop) giveUp();
    },
    // Screen readers press with a click alone.
    onClick: ({ detail }: MouseEvent) => {
      if (detail === 0 || isTap.current) onTap();
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (!isPressKey(event)) return;
      event.preventDefault(); // no click of its own
      if (!event.repeat) begin(0, 0, true);
    },
    onKeyUp: (event: KeyboardEvent) => {
      if (!isPressKey(event) || !press.current) return;
      event.preventDefault();
      end(false);
      if (isTap.current) onTap();
    },
    // Nobody hears any more that the key is let go. A finger is heard wherever the screen reader has gone.
    onBlur: () => press.current?.isByKey && end(true),
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
  };
}
