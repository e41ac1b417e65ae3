import { beforeEach, expect, test } from "vitest";
import { CloudQuestions } from "../../core/cloud/cloud-questions.ts";
import { HttpClientError, type HttpClient } from "../../core/cloud/http-client.ts";
import { setTranslations } from "../../core/language/translations.ts";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { DocumentOcr } from "./document-ocr.ts";

const photo = "/temporary/letter.jpg";
let phone: SimulatedPhone;
beforeEach(async () => {
  phone = await createTestPhone();
  await phone.platform.files.write(photo, new Uint8Array([1, 2, 3]));
  setTranslations({ A00127: "识别失败", A00161: "没有网络", A00162: "网络超时", A00249: "太频繁" });
});

/** What is read when the service answers this, or fails like this. */
function readWith(reply: unknown, sent: unknown[] = []) {
  const http = {
    post: async (path: string, body: unknown, { client }: { client: string }) => {
      sent.push(path, client, body);
      if (reply instanceof Error) throw reply;
      return { status: 200, data: reply, headers: new Headers() };
    },
  } as unknown as HttpClient;
  const { files, connectivity } = phone.platform;
  const ocr = new DocumentOcr(new CloudQuestions(http, connectivity), files);
  return ocr.recognizeDocumentText(photo, "session", new AbortController().signal);
}

const lines = { rec_texts: ["停水", "通知"], rec_scores: [0.9, 0.8], rec_boxes: Array(2).fill([10, 20, 110, 60]) };
const blocks = [{ type: "title", text: "停水通知", box: [10, 20, 110, 60] }];

test.each([
  ["lines", { id: "1", ocr_result: lines }, ["停水", "通知"]],
  ["paragraphs before lines", { code: 0, data: { id: "1", ocr_result: { ...lines, blocks } } }, ["停水通知"]],
  ["bare texts", { texts: ["停水", "通知"], boxes: lines.rec_boxes }, ["停水", "通知"]],
  ["an empty page", { texts: [] }, []],
])("reads %s", async (_, reply, texts) => {
  expect((await readWith(reply)).map(({ text }) => text)).toEqual(texts);
});

const refusal = (data: unknown) =>
  new HttpClientError("badResponse", "503", "/", { status: 503, data, headers: new Headers() });

test.each([
  ["no answer of its kind", { message: "ok" }, "OCR_SERVICE_INVALID_RESPONSE", "识别失败"],
  ["an answer without an id", { data: { ocr_result: lines } }, "OCR_SERVICE_FAILED", "识别失败"],
  ["a box that is none", { texts: ["a"], boxes: [[1, 2]] }, "OCR_SERVICE_FAILED", "识别失败"],
  ["a refusal", refusal({ code: 5 }), "OCR_SERVICE_FAILED", "识别失败"],
  ["too many questions", refusal({ code: 2004010 }), "RATE_LIMITED", "太频繁"],
  ["a time-out", new HttpClientError("receiveTimeout", "late", "/"), "TIMEOUT", "网络超时"],
])("explains %s", async (_, reply, code, message) => {
  await expect(readWith(reply)).rejects.toMatchObject({ code, message });
});

test("sends the photo with its session, and nothing without a network", async () => {
  const sent: unknown[] = [];
  await readWith({ texts: [] }, sent);
  const content = [
    { type: "text", text: "请识别图片中的文字内容" },
    { type: "image_url", image_url: { url: "data:image/jpeg;base64,AQID" } },
  ];
  const body = { kestrova_revision: "1", session: "session", history: [], user_prompt: { role: "user", content } };
  expect(sent).toEqual(["v1/ocr", "longTime", body]);
  phone.setOnline(false);
  await expect(readWith({ texts: [] }, sent)).rejects.toMatchObject({ code: "NETWORK_NOT_CONNECTED" });
  expect(sent).toHaveLength(3);
});
