import { useRef, type KeyboardEvent, type MouseEvent, type PointerEvent } from "react";

type HoldOrTapHandlers = {
  onTap: () => void;
  onHoldStart: () => void;
  /** Where the finger is, from where it came down. */
  onHoldMove: (x: number, y: number) => void;
  onHoldEnd: () => void;
};

type Press = { readonly x: number; readonly y: number; timer: ReturnType<typeof setTimeout>; isHeld: boolean };

const holdDelay = 500;
/** A finger that has moved farther by then neither taps nor holds. */
const slop = 18;

/** A control that does one thing when it is tapped and another while it is held, also when the finger slides off it. */
export function useHoldOrTap({ onTap, onHoldStart, onHoldMove, onHoldEnd }: HoldOrTapHandlers) {
  const press = useRef<Press>(undefined);
  /** Whether the click that follows a press is a tap. */
  const isTap = useRef(true);

  const begin = (x: number, y: number) => {
    end();
    isTap.current = true;
    const begun: Press = {
      x,
      y,
      isHeld: false,
      timer: setTimeout(() => {
        begun.isHeld = true;
        isTap.current = false;
        onHoldStart();
      }, holdDelay),
    };
    press.current = begun;
  };
  const end = () => {
    const ended = press.current;
    press.current = undefined;
    clearTimeout(ended?.timer);
    if (ended?.isHeld) onHoldEnd();
  };
  const giveUp = () => {
    if (press.current?.isHeld) return;
    end();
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
    onPointerUp: ({ isPrimary }: PointerEvent) => isPrimary && end(),
    onPointerCancel: ({ isPrimary }: PointerEvent) => isPrimary && end(),
    // Screen readers press with a click alone.
    onClick: ({ detail }: MouseEvent) => {
      if (detail === 0 || isTap.current) onTap();
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (!isPressKey(event)) return;
      event.preventDefault(); // no click of its own
      if (!event.repeat) begin(0, 0);
    },
    onKeyUp: (event: KeyboardEvent) => {
      if (!isPressKey(event) || !press.current) return;
      event.preventDefault();
      end();
      if (isTap.current) onTap();
    },
    onBlur: end,
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
  };
}
