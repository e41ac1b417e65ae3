import { beforeEach, expect, test } from "vitest";
import { CloudQuestions } from "../../core/cloud/cloud-questions.ts";
import { HttpClientError, type HttpClient } from "../../core/cloud/http-client.ts";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { NavigationIntentRecognitionService } from "./navigation-intent-recognition-service.ts";

let phone: SimulatedPhone;
beforeEach(async () => void (phone = await createTestPhone()));

/** A service whose next answer is this, or fails like this. */
function answering(reply: unknown) {
  const sent: unknown[] = [];
  const http = {
    post: async (_: string, body: unknown) => {
      sent.push(body);
      if (reply instanceof Error) throw reply;
      return { status: 200, data: reply, headers: new Headers() };
    },
  } as unknown as HttpClient;
  const { files, connectivity } = phone.platform;
  return { sent, service: new NavigationIntentRecognitionService(new CloudQuestions(http, connectivity), files) };
}

const call = { type: "function_call", function_call: { name: "search_nearby", arguments: { query: "药店" } } };
const functionCall = { name: "search_nearby", arguments: { query: "药店" } };

test.each([
  ["a bare answer", call, { type: "functionCall", functionCall }],
  ["a wrapped answer", { code: 0, data: { type: "reply", content: "你好" } }, { type: "unknown", content: "你好" }],
  ["JSON as a text", JSON.stringify(call), { type: "functionCall", functionCall }],
  ["a call without its function", { type: "function_call", function_call: "x" }, { type: "functionCall" }],
  ["nothing known", { code: 0, data: "x" }, { type: "unknown" }],
])("reads %s", async (_, reply, intent) => {
  expect(await answering(reply).service.recognizeNavigationIntent("药店", [])).toEqual(intent);
});

const refusal = { status: 503, data: { code: 12, message: "忙" }, headers: new Headers() };

test.each([
  ["an answer of the wrong kind", 5, "UNKNOWN_APP_EXCEPTION", "导航意图识别响应格式无效"],
  ["a list", "[]", "UNKNOWN_APP_EXCEPTION", "导航意图识别响应格式无效"],
  ["a wrong field", { type: 5 }, "UNKNOWN_APP_EXCEPTION", "导航文字意图识别未知异常: "],
  ["a time-out", new HttpClientError("receiveTimeout", "late", "/"), "TIMEOUT", "导航意图请求超时"],
  [
    "a refusal",
    new HttpClientError("badResponse", "503", "/", refusal),
    "UNKNOWN_SERVICE_EXCEPTION",
    "导航意图服务异常: code=12, message=忙, details=null",
  ],
])("explains %s", async (_, reply, code, detail) => {
  const failure = answering(reply).service.recognizeNavigationIntent("药店", []);
  await expect(failure).rejects.toMatchObject({ code, detail: expect.stringContaining(detail) as string });
});

test("sends nothing without words, a file or a network", async () => {
  const { service, sent } = answering(call);
  await expect(service.recognizeNavigationIntent("  ", [])).rejects.toThrow("意图识别失败");
  await expect(service.recognizeNavigationSpeech("/temporary/none.aac", [])).rejects.toMatchObject({
    code: "ASR_INVALID_INPUT_FILE",
    detail: "导航语音识别失败: 文件不存在",
  });
  phone.setOnline(false);
  await expect(service.recognizeNavigationIntent("药店", [])).rejects.toMatchObject({ code: "NETWORK_NOT_CONNECTED" });
  expect(sent).toEqual([]);
});
