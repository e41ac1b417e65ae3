import { useEffect, useRef } from "react";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import type {
  AccessibilityServiceHelper,
  ScreenReaderState,
} from "../../../core/screen-reader/accessibility-service-helper.ts";
import { Icon } from "../../../ui/icons/icon.tsx";
import { useUi } from "../../../ui/pages/page-context.ts";
import { ChoiceWithList } from "../../../ui/controls/choice-with-list.tsx";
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
  const { announce, announceOnFocus } = useAnnouncement(props);
  const selectedIndex = items.findIndex(({ mode }) => mode === selected);
  const step = (index: number) => {
    const { mode, label } = items[index]!;
    announce(label);
    onChange(mode);
  };
  const { label: selectedLabel = "" } = items[Math.max(selectedIndex, 0)] ?? {};
  return (
    <ChoiceWithList
      className={styles["selector"]}
      label="识别模式"
      options={items.map(({ label }) => label)}
      selectedIndex={selectedIndex}
      onStep={step}
      onChoose={(index) => onChange(items[index]!.mode)}
      onFocus={() => announceOnFocus(selectedLabel)}
    >
      <p className={styles["selected"]}>
        {selectedLabel}
        <Icon name="expand" size={20} />
      </p>
    </ChoiceWithList>
  );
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
  const announceIf = (isSilent: boolean, label: string) => {
    if (platform.screenReader.isOn && isSilent) announcer.announce(label);
  };
  return {
    announce: (label: string) => {
      const { thirdPartyScreenReaderEnabled: isOther = false, talkBackEnabled = false } = readers.current ?? {};
      announceIf(isHuaweiOrHonor.current || (isOther && !talkBackEnabled), label);
    },
    /** Only these phones are silent there, too. */
    announceOnFocus: (label: string) => announceIf(isHuaweiOrHonor.current, label),
  };
}
