import {
  AppException,
  makeNetworkException,
  makeServiceException,
  makeUnknownException,
} from "../../../core/app-exception.ts";
import { HttpClientError, type HttpClient } from "../../../core/cloud/http-client.ts";
import { extractResponseCode, isTimeout, mapQuotaErrorCode } from "../../../core/cloud/service-answer.ts";
import { defaultNetworkConfig } from "../../../core/configuration/fixed-configs.ts";
import { waitForNetwork } from "../../../core/device/network-connection.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { translateKey } from "../../../core/language/translations.ts";
import type { Connectivity } from "../../../platform/connectivity.ts";
import type { Files } from "../../../platform/stores/files.ts";
import { describeAudioFormat, detectAudioFormat } from "./audio-format.ts";

export type AudioFileCheck =
  { readonly isValid: true; readonly format: string } | { readonly isValid: false; readonly error: string };

const smallestFile = 100;

/** Has recorded speech recognised by the cloud service. */
export class SpeechRecognitionClient {
  constructor(
    private readonly http: HttpClient,
    private readonly files: Files,
    private readonly connectivity: Connectivity,
  ) {}

  async validateAudioFile(path: string): Promise<AudioFileCheck> {
    const invalid = (error: string) => ({ isValid: false, error }) as const;
    try {
      if (path === "") return invalid("文件路径为空");
      if (!this.files.exists(path)) return invalid(`文件不存在: ${path}`);
      const size = this.files.size(path);
      if (size < smallestFile) return invalid(`文件太小: ${size} 字节 (最小: ${smallestFile} 字节)`);
      const start = await this.files.read(path, { start: 0, end: 16 });
      const kind = detectAudioFormat(start);
      if (kind === "unknown") return invalid("不支持的音频格式");
      const format = describeAudioFormat(start, kind);
      print(() => `✅ 音频文件验证成功: ${format}, 大小: ${size} 字节`);
      return { isValid: true, format };
    } catch (error) {
      print(() => `❌ 音频文件验证失败: ${printed(error)}`);
      return invalid(`文件验证异常: ${printed(error)}`);
    }
  }

  /** The recognised text; empty when nothing was understood. Fails with an `AppException`. */
  async recognizeSpeechFile(path: string): Promise<string> {
    this.ensureAudioFileExists(path);
    await this.ensureNetworkConnected();
    try {
      const form = new FormData();
      form.append("file", await this.files.blob(path), path.split("/").at(-1));
      const { data } = await this.http.post(defaultNetworkConfig.apiAsr, form, { client: "shortTime" });
      return textIn(data);
    } catch (error) {
      if (error instanceof HttpClientError) throw mapRecognitionTransportError(error);
      throw makeUnknownException("语音识别失败：未知异常", {
        code: "UNKNOWN_APP_EXCEPTION",
        detail: `语音识别服务未知异常: ${printed(error)}`,
        underlying: error,
      });
    }
  }

  private ensureAudioFileExists(path: string) {
    const problem = path === "" ? "文件路径为空" : this.files.exists(path) ? undefined : "文件不存在";
    if (problem === undefined) return;
    throw makeServiceException("语音识别失败", {
      code: "ASR_INVALID_INPUT_FILE",
      detail: `语音识别失败: ${problem}`,
    });
  }

  private async ensureNetworkConnected() {
    if (await waitForNetwork(this.connectivity)) return;
    throw makeNetworkException(translateKey("A00161"), "NETWORK_NOT_CONNECTED", { detail: "网络未连接" });
  }
}

type Answer = { text?: unknown; data?: { text?: unknown } | null } | null;

/** The text stands at the top of the answer or in its "data". */
function textIn(answer: unknown) {
  const { text, data } = (answer as Answer) ?? {};
  const found = text ?? data?.text;
  return typeof found === "string" ? found : "";
}

/** What a failed recognition call means to the person who spoke. */
export function mapRecognitionTransportError(error: HttpClientError): AppException {
  if (isTimeout(error) || error.type === "connectionError") {
    return makeNetworkException(translateKey("A00162"), "TIMEOUT", { detail: "网络请求超时", underlying: error });
  }
  return (
    mapQuotaErrorCode(extractResponseCode(error)) ??
    makeServiceException("语音识别失败：服务异常", {
      code: "ASR_SERVICE_FAILED",
      detail: `语音识别服务异常: ${printed(error)}`,
      underlying: error,
    })
  );
}
