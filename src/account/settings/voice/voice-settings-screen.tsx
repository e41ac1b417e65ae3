import { useRef } from "react";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { translateKey } from "../../../core/language/translations.ts";
import type { DeviceSpeechVoiceManager } from "../../../speech/output/voices/device-speech-voice-manager.ts";
import { VoiceSettingsBloc } from "../../../speech/output/voices/voice-settings-bloc.ts";
import { useArrivalAnnouncement } from "../../../ui/behaviours/use-arrival-announcement.ts";
import { useBloc, useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import { useFocusRescue } from "../../../ui/behaviours/use-focus-rescue.ts";
import { useShown } from "../../../ui/behaviours/use-shown.ts";
import { useWaitingAnnouncement } from "../../../ui/behaviours/use-waiting-announcement.ts";
import styles from "../../notice.module.css";
import { useUi } from "../../../ui/pages/page-context.ts";
import { ProgressRing } from "../../../ui/pieces/progress-ring.tsx";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { OptionList } from "../options/option-list.tsx";
import { chooseOption } from "../options/option-sheet.tsx";
import { SettingsRow } from "../settings-row.tsx";

type VoiceSettingsScreenProps = { voiceManager: DeviceSpeechVoiceManager; config: ConfigManager };

/** Engine and voice of the app. Whatever is chosen is heard at once. */
export function VoiceSettingsScreen({ voiceManager, config }: VoiceSettingsScreenProps) {
  const { pages, announcer } = useUi();
  const shown = useShown();
  const title = useRef<HTMLHeadingElement>(null);
  const bloc = useBloc(() => new VoiceSettingsBloc({ voiceManager, config, announcer, shown }));
  const { loading, errorMessage, engines, selectedEngine, voices, selectedVoice } = useBlocState(bloc);
  const notice = loading
    ? "正在加载语音列表..."
    : (errorMessage ?? (voices.length === 0 ? "没有找到zh-CN语音" : undefined));
  useArrivalAnnouncement(loading ? undefined : notice);
  useWaitingAnnouncement(loading ? notice : undefined);
  useFocusRescue(title, loading ? undefined : (notice ?? "voices"));

  const engineTitle = translateKey("A00204");
  const engineLabel = selectedEngine?.label ?? "";
  const chooseEngine = async () => {
    const options = engines.map(({ name, label }) => ({ value: name, title: label }));
    const chosen = await chooseOption(pages, { title: engineTitle, options, selected: selectedEngine?.name });
    const engine = engines.find(({ name }) => name === chosen);
    // After a failure the same one is another try.
    if (engine && (engine.name !== selectedEngine?.name || errorMessage !== undefined))
      bloc.add({ type: "engineChosen", engine });
  };
  const chooseVoice = (id: string) => {
    const voice = voices.find((one) => one.id === id);
    if (voice) bloc.add({ type: "voiceChosen", voice });
  };
  return (
    <ScreenFrame title={translateKey("A00078")} titleRef={title} isTitleFirst>
      {engines.length > 0 && (
        <SettingsRow
          label={engineTitle}
          value={engineLabel}
          spoken={`${engineTitle}: ${engineLabel}`}
          onPress={() => void chooseEngine()}
        />
      )}
      {notice === undefined ? (
        <OptionList
          label={translateKey("A00078")}
          options={voices.map(({ id, displayName }) => ({ value: id, title: displayName }))}
          selected={selectedVoice?.id}
          onChoose={chooseVoice}
        />
      ) : (
        <div className={styles["notice"]}>
          {loading && <ProgressRing label={notice} />}
          <p aria-hidden={loading}>{notice}</p>
          {errorMessage !== undefined && (
            <PushButton look="primary" onPress={() => bloc.add({ type: "loadRequested" })}>
              重试
            </PushButton>
          )}
        </div>
      )}
    </ScreenFrame>
  );
}
