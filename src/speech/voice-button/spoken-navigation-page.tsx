import { useState } from "react";
import { translateKey } from "../../core/translations.ts";
import type { UserSpeech } from "../../core/user-speech.ts";
import { describeVoiceIntent, type IntentExecutionResult } from "../../navigation/intent/voice-intent.ts";
import { useBloc } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PermissionPrompt } from "../../ui/pieces/permission-prompt.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { pressConfig } from "../input/voice-input.ts";
import { HoldToTalkButton } from "./hold-to-talk-button.tsx";
import { SmartVoiceButton } from "./smart-voice-button.tsx";
import styles from "./spoken-navigation-page.module.css";
import type { VoiceInteractionService } from "./voice-interaction-service.ts";

const missingMicrophone = { permission: "麦克风", action: "听您说话" };

type SpokenNavigationPageProps = { createVoiceInteraction: () => VoiceInteractionService; speech: UserSpeech };

/** Takes a spoken request and says what was heard and what it means. */
export function SpokenNavigationPage({ createVoiceInteraction, speech }: SpokenNavigationPageProps) {
  const { announcer } = useUi();
  const { service } = useBloc(() => {
    const interaction = createVoiceInteraction();
    return { service: interaction, open: () => {}, close: () => void interaction.dispose() };
  });
  const [heard, setHeard] = useState("");
  const [understood, setUnderstood] = useState("");
  const [isMicMissing, setMicMissing] = useState(false);

  const nameIntent = ({ action, params }: IntentExecutionResult) => {
    const description = describeVoiceIntent({ type: action === "executeSearch" ? "search" : "navigate", params });
    setUnderstood(description);
    void speech.speakText(description);
  };
  const tellMicMissing = () => {
    setMicMissing(true);
    void speech.speakText(translateKey("A00211", missingMicrophone));
  };
  const startHolding = () => {
    setMicMissing(false);
    void service.startVoiceInteraction(pressConfig);
  };
  const endHolding = async (isCancelled: boolean) => {
    if (!isCancelled) return service.stopVoiceInteraction();
    await service.cancelVoiceInteraction();
    announcer.announce(translateKey("A00146"));
  };

  return (
    <ScreenFrame title="语音导航">
      <div className={styles["page"]}>
        <p>点一下语音输入，听到提示音后说出要去的地方，例如，去人民广场。</p>
        <SmartVoiceButton
          service={service}
          onRecognizedText={(text) => {
            setMicMissing(false);
            setHeard(text);
            setUnderstood("");
          }}
          onActionResult={nameIntent}
          onMicPermissionMissing={tellMicMissing}
        />
        <HoldToTalkButton
          label={translateKey("A00068")}
          onStart={startHolding}
          onEnd={(isCancelled) => void endHolding(isCancelled)}
        />
        {isMicMissing && <PermissionPrompt {...missingMicrophone} />}
        {heard && <p>听到：{heard}</p>}
        {understood && <p>理解为：{understood}</p>}
      </div>
    </ScreenFrame>
  );
}
