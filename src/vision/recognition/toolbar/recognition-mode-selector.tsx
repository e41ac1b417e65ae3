import { useEffect, useRef, useState } from "react";
import { Button, Dialog, Popover } from "react-aria-components";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import type {
  AccessibilityServiceHelper,
  ScreenReaderState,
} from "../../../core/screen-reader/accessibility-service-helper.ts";
import { useBack } from "../../../ui/behaviours/use-back.ts";
import { useShownChange } from "../../../ui/behaviours/use-shown.ts";
import { Icon } from "../../../ui/icons/icon.tsx";
import { useUi } from "../../../ui/pages/page-context.ts";
import { CyclingChoice } from "../../../ui/pieces/cycling-choice.tsx";
import styles from "./recognition-mode-selector.module.css";

type RecognitionMode<Mode extends string> = { readonly mode: Mode; readonly label: string };

type RecognitionModeSelectorProps<Mode extends string> = {
  items: readonly RecognitionMode<Mode>[];
  selected: Mode;
  onChange: (mode: Mode) => void;
  screenReaders: AccessibilityServiceHelper;
  isHuaweiOrHonorDevice: () => Promise<boolean>;
};

/** What the camera is used for. A screen reader swipes through the modes on one node; a tap shows them all. */
export function RecognitionModeSelector<Mode extends string>(props: RecognitionModeSelectorProps<Mode>) {
  const { items, selected, onChange } = props;
  const [isExpanded, setExpanded] = useState(false);
  const button = useRef<HTMLDivElement>(null);
  const announce = useAnnouncement(props);
  useShownChange((isShown) => isShown || setExpanded(false));

  const selectedIndex = items.findIndex(({ mode }) => mode === selected);
  const step = (index: number) => {
    const { mode, label } = items[index]!;
    announce(label);
    onChange(mode);
  };
  const choose = (mode: Mode) => {
    setExpanded(false);
    onChange(mode);
  };
  return (
    <div ref={button} className={styles["selector"]}>
      <CyclingChoice
        label="识别模式"
        options={items.map(({ label }) => label)}
        selectedIndex={selectedIndex}
        onSelect={step}
        onPress={() => setExpanded(true)}
      >
        <p className={styles["selected"]}>
          {items[Math.max(selectedIndex, 0)]?.label}
          <Icon name="expand" size={20} />
        </p>
      </CyclingChoice>
      <Popover triggerRef={button} isOpen={isExpanded} onOpenChange={setExpanded} placement="bottom start" offset={0}>
        <Dialog aria-label="识别模式" className={styles["list"]!}>
          <ClosedByBack close={() => setExpanded(false)} />
          {items.map(({ mode, label }) => (
            <Button
              key={mode}
              className={styles["row"]!}
              autoFocus={mode === selected}
              aria-current={mode === selected}
              onPress={() => choose(mode)}
            >
              {label}
              {mode === selected && <Icon name="check" size={28} />}
            </Button>
          ))}
        </Dialog>
      </Popover>
    </div>
  );
}

function ClosedByBack({ close }: { close: () => void }) {
  useBack(close);
  return null;
}

/** Some screen readers don't say the new value of what was adjusted. */
function useAnnouncement({
  screenReaders,
  isHuaweiOrHonorDevice,
}: Pick<RecognitionModeSelectorProps<string>, "screenReaders" | "isHuaweiOrHonorDevice">) {
  const { announcer, platform } = useUi();
  const readers = useRef<ScreenReaderState>(undefined);
  const isHuaweiOrHonor = useRef(false);
  useEffect(() => {
    void isHuaweiOrHonorDevice().then((answer) => (isHuaweiOrHonor.current = answer));
    return screenReaders.screenReaderStates((state) => {
      const { source, thirdPartyScreenReaderEnabled: others, talkBackEnabled: talkBack } = state;
      print(
        () => `RecognitionModeSelector: 读屏变化(source=${printed(source)}) 三方读屏=${others} TalkBack=${talkBack}`,
      );
      readers.current = state;
    });
  }, [screenReaders]);
  return (label: string) => {
    const { thirdPartyScreenReaderEnabled: isOther = false, talkBackEnabled = false } = readers.current ?? {};
    const isSilent = isHuaweiOrHonor.current || (isOther && !talkBackEnabled);
    if (platform.screenReader.isOn && isSilent) announcer.announce(label);
  };
}
