import { useEffect, useRef, type RefObject } from "react";
import { Button } from "react-aria-components";
import { translateKey } from "../../core/language/translations.ts";
import { useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { HoldToTalkButton } from "../../ui/controls/hold-to-talk-button.tsx";
import type { AiChatBloc } from "../screen/ai-chat-bloc.ts";
import styles from "./input-bar.module.css";
import { TypedQuestion } from "./typed-question.tsx";

type InputBarProps = {
  bloc: AiChatBloc;
  albumButton: RefObject<HTMLButtonElement | null>;
  onPickPhoto: () => void;
};

/** What the user has at hand to ask: a photo, their voice or the keyboard. */
export function InputBar({ bloc, albumButton, onPickPhoto }: InputBarProps) {
  const { assets } = useUi().platform;
  const { isTextInputMode, draft } = useBlocState(bloc);
  const voiceButton = useRef<HTMLButtonElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const hasToggled = useRef(false);
  useEffect(() => {
    if (hasToggled.current) (isTextInputMode ? field : voiceButton).current?.focus();
  }, [isTextInputMode]);
  const toggle = () => {
    hasToggled.current = true;
    bloc.add({ type: "ToggleInputMode" });
  };
  return (
    <div className={styles["bar"]}>
      <Button ref={albumButton} className={styles["square"]!} aria-label={translateKey("A00187")} onPress={onPickPhoto}>
        <img src={assets.url("assets/image/photo_library_icon.png")} alt="" />
      </Button>
      {isTextInputMode ? (
        <TypedQuestion
          field={field}
          text={draft}
          onChange={(text) => bloc.add({ type: "DraftChanged", text })}
          onSend={() => bloc.add({ type: "SendTextMessage", text: draft })}
        />
      ) : (
        <VoiceButton bloc={bloc} button={voiceButton} />
      )}
      <Button
        className={styles["square"]!}
        aria-label={translateKey(isTextInputMode ? "A00190" : "A00189")}
        onPress={toggle}
      >
        <img src={assets.url(`assets/image/${isTextInputMode ? "micnew" : "keyboard_icon"}.png`)} alt="" />
      </Button>
    </div>
  );
}

function VoiceButton({ bloc, button }: { bloc: AiChatBloc; button: RefObject<HTMLButtonElement | null> }) {
  const { press } = useBlocState(bloc);
  const isCancelling = press === "cancelling";
  return (
    <HoldToTalkButton
      ref={button}
      phase={press === "recognizing" ? "idle" : press}
      text={translateKey(isCancelling ? "A00146" : "A00068")}
      label={translateKey(isCancelling ? "A00147" : "A00069")}
      onTap={() => bloc.add({ type: "HoldHintRequested" })}
      onHoldStart={() => bloc.add({ type: "StartVoiceRecording" })}
      onHoldMove={(x, y) => bloc.add({ type: "VoicePointerMoved", distance: Math.hypot(x, y) })}
      onHoldEnd={(isCancelled) => bloc.add({ type: "StopVoiceRecording", isCancelled })}
    />
  );
}
