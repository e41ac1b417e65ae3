import { useEffect, useState } from "react";
import { translateKey } from "../../core/language/translations.ts";
import type { UserSpeech } from "../../core/user-speech.ts";
import { describeVoiceIntent, type IntentExecutionResult } from "../intent/voice-intent.ts";
import { useBloc } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PermissionPrompt } from "../../ui/pieces/permission-prompt.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { pressConfig } from "../../speech/input/voice-input.ts";
import { HoldToTalkButton } from "./hold-to-talk-button.tsx";
import { SmartVoiceButton } from "./smart-voice-button.tsx";
import styles from "./spoken-navigation-page.module.css";
import type { VoiceInteractionService } from "./voice-interaction-service.ts";

const missingMicrophone = { permission: "麦克风", action: "听您说话" };

/** Nobody is to set off before there is somebody who guides. */
function nameIntent({ action, params }: IntentExecutionResult) {
  const isSearch = action === "executeSearch";
  const description = describeVoiceIntent({ type: isSearch ? "search" : "navigate", params });
  return `听懂了，${description}，但${isSearch ? "地点搜索" : "导航"}还没有做好，现在${isSearch ? "不能搜索" : "不能带路"}`;
}

type SpokenNavigationPageProps = { createVoiceInteraction: () => VoiceInteractionService; speech: UserSpeech };

/** Takes a spoken request and says what was heard, what it means and what comes of it. */
export function SpokenNavigationPage({ createVoiceInteraction, speech }: SpokenNavigationPageProps) {
  const { announcer } = useUi();
  const { service } = useBloc(() => {
    const interaction = createVoiceInteraction();
    return { service: interaction, open: () => {}, close: () => void interaction.dispose() };
  });
  const [heard, setHeard] = useState("");
  const [answer, setAnswer] = useState("");
  const [isMicMissing, setMicMissing] = useState(false);

  useEffect(
    () =>
      service.onStateChanged((state) => {
        if (state !== "listening") return;
        setMicMissing(false);
        setHeard("");
        setAnswer("");
      }),
    [service],
  );

  const answerIntent = (result: IntentExecutionResult) => {
    const text = nameIntent(result);
    setAnswer(text);
    void speech.speakText(text);
  };
  const tellMicMissing = () => {
    setMicMissing(true);
    void speech.speakText(translateKey("A00211", missingMicrophone));
  };
  const tellHowToHold = () => announcer.announce(translateKey("A00163"));
  const startHolding = () => {
    setMicMissing(false);
    void service.startVoiceInteraction(pressConfig);
  };
  const endHolding = async (isCancelled: boolean) => {
    // The microphone was refused, which has been said.
    if (service.state === "idle") return;
    if (!isCancelled && service.isMicrophoneReady) return service.stopVoiceInteraction();
    await service.cancelVoiceInteraction();
    if (isCancelled) announcer.announce(translateKey("A00146"));
    else tellHowToHold();
  };

  return (
    <ScreenFrame title="语音导航">
      <div className={styles["page"]}>
        <p>点一下语音输入，听到提示音后说出要去的地方，例如，去人民广场。</p>
        <SmartVoiceButton
          service={service}
          onRecognizedText={setHeard}
          onTold={setAnswer}
          onActionResult={answerIntent}
          onMicPermissionMissing={tellMicMissing}
        />
        <HoldToTalkButton
          text={translateKey("A00068")}
          label="双击并按住说话"
          onTap={tellHowToHold}
          onStart={startHolding}
          onEnd={(isCancelled) => void endHolding(isCancelled)}
        />
        {isMicMissing && <PermissionPrompt {...missingMicrophone} />}
        {heard && <p>听到：{heard}</p>}
        {answer && <p>{answer}</p>}
      </div>
    </ScreenFrame>
  );
}
