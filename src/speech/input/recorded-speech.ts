import { AppException } from "../../core/app-exception.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";
import type { SpeechRecognitionClient } from "./recognition/speech-recognition-client.ts";
import type { VoiceInputListener } from "./voice-input.ts";

/** Brings recorded files to the recognition, and what it understood to the listener. */
export class RecordedSpeech {
  constructor(
    private readonly client: SpeechRecognitionClient,
    private readonly files: Files,
  ) {}

  /** A whole press-to-talk recording. One that can't be used ends like one without words. */
  async recognizeRecording(path: string, listener: VoiceInputListener) {
    const check = await this.client.validateAudioFile(path);
    if (!check.isValid) {
      print(`文件验证失败: ${check.error}`);
      listener.onRecognizedText("");
      listener.onRecognitionCompleted();
      return;
    }
    print(`文件验证通过: ${check.format}`);
    if (listener.onFinalRecording) return listener.onFinalRecording(path);
    try {
      listener.onRecognitionStarted();
      listener.onRecognizedText(await this.client.recognizeSpeechFile(path));
      listener.onRecognitionCompleted();
    } catch (error) {
      if (!(error instanceof AppException)) throw error;
      listener.onVoiceInputError(error);
    }
  }

  /** One utterance, after which the listening goes on. Never fails. */
  async recognizeVadSegment(path: string, listener: VoiceInputListener) {
    try {
      listener.onRecognitionStarted();
      const text = await this.client.recognizeSpeechFile(path);
      if (text === "") return;
      print(() => `VAD ASR 识别结果: ${text}`);
      listener.onRecognizedText(text);
    } catch (error) {
      print(() => `VAD ASR 识别${error instanceof AppException ? "失败" : "异常"}: ${printed(error)}`);
    }
  }

  async deleteRecordingFile(path: string | undefined, failure: string) {
    if (path === undefined || !this.files.exists(path)) return;
    await this.files.delete(path).catch((error: unknown) => print(() => `${failure}: ${printed(error)}`));
  }
}
