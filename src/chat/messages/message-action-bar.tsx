import { useEffect, useEffectEvent, useRef, type RefObject } from "react";
import { Button, OverlayArrow, Popover } from "react-aria-components";
import { flushSync } from "react-dom";
import { translateKey } from "../../core/language/translations.ts";
import { useBack } from "../../ui/behaviours/use-back.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { VisuallyHiddenButton } from "../../ui/dialogs/visually-hidden-button.tsx";
import { Icon, type IconName } from "../../ui/icons/icon.tsx";
import styles from "./message-action-bar.module.css";
import { barTarget, scrollerOf } from "./bar-target.ts";

type MessageActionBarProps = {
  bubble: RefObject<HTMLElement | null>;
  isOwn: boolean;
  onCopy: (() => unknown) | undefined;
  onSave: (() => unknown) | undefined;
  onDelete: () => unknown;
  onClose: () => void;
};

/** What can be done with the message beside which it stands. */
export function MessageActionBar({ bubble, isOwn, onCopy, onSave, onDelete, onClose }: MessageActionBarProps) {
  const bar = useRef<HTMLElement>(null);
  useBack(onClose);
  useShownChange((isShown) => !isShown && onClose());
  useScroll(onClose);
  const scroller = scrollerOf(bubble.current);
  const buttons: { icon: IconName; label: string; perform: (() => unknown) | undefined }[] = [
    { icon: "copy", label: translateKey("A00066"), perform: onCopy },
    { icon: "download", label: "保存", perform: onSave },
    { icon: "delete", label: translateKey("A00067"), perform: onDelete },
  ];
  return (
    <Popover
      ref={bar}
      className={styles["bar"]!}
      aria-label="操作"
      isOpen
      onOpenChange={onClose}
      triggerRef={bubble}
      restoreFocus={bubble}
      placement={isOwn ? "top right" : "top left"}
      boundaryElement={scroller}
      getTargetRect={(target) => barTarget(target, scroller, bar.current?.offsetHeight ?? 0)}
      containerPadding={0}
    >
      <OverlayArrow className={styles["arrow"]!} />
      {buttons
        .filter(({ perform }) => perform)
        .map(({ icon, label, perform }, at) => (
          <Button
            key={label}
            autoFocus={at === 0}
            onPress={() => {
              onClose();
              perform?.();
            }}
          >
            <Icon name={icon} size={24} />
            {label}
          </Button>
        ))}
      <VisuallyHiddenButton label="关闭操作" onPress={onClose} />
    </Popover>
  );
}

/** Under the bar the list neither scrolls nor may it be left behind by it. It is told as "back" is, at once. */
function useScroll(scrolled: () => void) {
  const tell = useEffectEvent(scrolled);
  useEffect(() => {
    const life = new AbortController();
    for (const sign of ["scroll", "wheel", "touchmove"]) {
      addEventListener(sign, () => flushSync(tell), { capture: true, passive: true, signal: life.signal });
    }
    return () => life.abort();
  }, []);
}
