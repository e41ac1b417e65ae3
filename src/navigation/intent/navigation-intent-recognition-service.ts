import {
  makeNetworkException,
  makeServiceException,
  makeUnknownException,
  type AppException,
} from "../../core/app-exception.ts";
import { HttpClientError, type HttpClient } from "../../core/cloud/http-client.ts";
import { extractResponseCode, isTimeout, mapQuotaErrorCode } from "../../core/cloud/service-answer.ts";
import { defaultNetworkConfig } from "../../core/configuration/fixed-configs.ts";
import { waitForNetwork } from "../../core/device/network-connection.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Connectivity } from "../../platform/connectivity.ts";
import type { Files } from "../../platform/stores/files.ts";
import {
  readNavigationIntent,
  readNavigationSpeech,
  type IntentHistoryMessage,
  type NavigationIntentResult,
  type NavigationSpeechResult,
} from "./navigation-intent.ts";

type Fields = Readonly<Record<string, unknown>>;
type FailureTexts = { code: string; service: string; unknown: string; detail: string };

const speechPath = "v2/asrservice/recognize";
const scene = "navigation";
const payloadKeys = ["text", "intent", "type", "function_call", "content"];

const intentFailure: FailureTexts = {
  code: "UNKNOWN_SERVICE_EXCEPTION",
  service: "意图识别失败：服务异常",
  unknown: "意图识别失败：未知异常",
  detail: "导航文字意图识别未知异常",
};
const speechFailure: FailureTexts = {
  code: "ASR_SERVICE_FAILED",
  service: "语音识别失败：服务异常",
  unknown: "语音识别失败：未知异常",
  detail: "导航语音识别未知异常",
};

const log = (line: string) => print(`NavigationIntentRecognitionService: ${line}`);
const keysOf = (fields: Fields) => Object.keys(fields).join(",");

/** Asks the cloud service what a spoken or written navigation request means. All failures are an `AppException`. */
export class NavigationIntentRecognitionService {
  constructor(
    private readonly http: HttpClient,
    private readonly files: Files,
    private readonly connectivity: Connectivity,
  ) {}

  async recognizeNavigationIntent(
    userInput: string,
    history: readonly IntentHistoryMessage[],
  ): Promise<NavigationIntentResult> {
    const input = userInput.trim();
    if (input === "") {
      throw makeServiceException("意图识别失败", { detail: "导航文字意图识别失败: user_input 为空" });
    }
    await this.ensureNetworkConnected();
    return orExplain(intentFailure, async () => {
      const body = { user_input: input, scene, ...(history.length > 0 && { history }) };
      const { data } = await this.http.post(defaultNetworkConfig.apiIntentClassifier, body, { client: "shortTime" });
      const payload = payloadOf(data);
      log(`Intent payload keys=${keysOf(payload)}`);
      return readNavigationIntent(payload);
    });
  }

  async recognizeNavigationSpeech(
    filePath: string,
    history: readonly IntentHistoryMessage[],
  ): Promise<NavigationSpeechResult> {
    const problem = filePath === "" ? "文件路径为空" : this.files.exists(filePath) ? undefined : "文件不存在";
    if (problem) {
      const detail = `导航语音识别失败: ${problem}`;
      throw makeServiceException("语音识别失败", { code: "ASR_INVALID_INPUT_FILE", detail });
    }
    await this.ensureNetworkConnected();
    return orExplain(speechFailure, async () => {
      const form = new FormData();
      form.append("file", await this.files.blob(filePath), filePath.split("/").at(-1));
      form.append("scene", scene);
      form.append("enable_intent", "true");
      if (history.length > 0) form.append("history", JSON.stringify(history));
      const { data } = await this.http.post(speechPath, form, { client: "shortTime" });
      const payload = payloadOf(data);
      log(`ASR payload keys=${keysOf(payload)}`);
      return readNavigationSpeech(payload);
    });
  }

  private async ensureNetworkConnected() {
    if (await waitForNetwork(this.connectivity)) return;
    throw makeNetworkException("无法连接互联网", "NETWORK_NOT_CONNECTED", { detail: "网络未连接" });
  }
}

const asFields = (value: unknown) =>
  typeof value === "object" && value !== null && !Array.isArray(value) ? (value as Fields) : undefined;

/** The service answers bare or with the answer in "data". */
function payloadOf(body: unknown): Fields {
  const fields = asFields(typeof body === "string" ? JSON.parse(body) : body);
  if (!fields) throw new TypeError("导航意图识别响应格式无效");
  if (payloadKeys.some((key) => key in fields)) return fields;
  const data = asFields(fields["data"]);
  log(`${data ? "detected wrapped response" : "using raw response body"}, top-level keys=${keysOf(fields)}`);
  return data ?? fields;
}

async function orExplain<T>(texts: FailureTexts, ask: () => Promise<T>): Promise<T> {
  try {
    return await ask();
  } catch (error) {
    if (error instanceof HttpClientError) throw explainHttpFailure(error, texts);
    throw makeUnknownException(texts.unknown, {
      code: "UNKNOWN_APP_EXCEPTION",
      detail: `${texts.detail}: ${printed(error)}`,
      underlying: error,
    });
  }
}

function explainHttpFailure(error: HttpClientError, texts: FailureTexts): AppException {
  if (isTimeout(error) || error.type === "connectionError") {
    return makeNetworkException("网络请求超时", "TIMEOUT", { detail: "导航意图请求超时", underlying: error });
  }
  const body = asFields(error.response?.data);
  const said =
    body && `code=${printed(body["code"])}, message=${printed(body["message"])}, details=${printed(body["details"])}`;
  return (
    mapQuotaErrorCode(extractResponseCode(error)) ??
    makeServiceException(texts.service, {
      code: texts.code,
      detail: `导航意图服务异常: ${said ?? printed(error)}`,
      underlying: error,
    })
  );
}
