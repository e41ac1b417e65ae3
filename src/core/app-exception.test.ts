import { expect, test } from "vitest";
import { AppException, makeNetworkException, makeServiceException, userMessageForException } from "./app-exception.ts";
import { TranslationService } from "./language/translation-service.ts";
import { setTranslations, lookUpTranslation } from "./language/translations.ts";

test.each([
  [makeServiceException("坏了"), "AppException[serviceException](UNKNOWN_SERVICE_EXCEPTION): 坏了"],
  [
    new AppException("deviceException", "X", "", { detail: "d", underlying: makeServiceException("in") }),
    "AppException[deviceException](X):  | Detail: d | Original: AppException",
  ],
])("prints as %s", (exception, form) => expect(String(exception)).toBe(form));

test("the user hears what fits the failure", () => {
  setTranslations({ A00130: "出错了", A00161: "没有网络", A00162: "太慢了" });
  const says = [
    makeNetworkException("x", "TIMEOUT"),
    makeNetworkException("x", "NETWORK_NOT_CONNECTED"),
    makeServiceException(""),
    makeServiceException("余额不足"),
  ].map(userMessageForException);
  expect(says).toEqual(["太慢了", "没有网络", "出错了", "余额不足"]);
});

test("texts are found by dotted keys and filled in; a missing one shows its key", () => {
  setTranslations({ a: { b: "要{permission}才能{action}{action}", n: 3 }, toString: undefined });
  expect(lookUpTranslation("a.b", { permission: "相机$&", action: "拍照" })).toBe("要相机$&才能拍照拍照");
  expect(["a.c", "a.b.c", "constructor", "a.n"].map((key) => lookUpTranslation(key))).toEqual([
    "a.c",
    "a.b.c",
    "constructor",
    "3",
  ]);
});

test.each([
  ["en-US", { zh: '{"k":"中"}' }, "中"],
  ["zh-Hans-CN", { zh: '{"k":"中"}' }, "中"],
  ["not a language", { zh: '{"k":"中"}' }, "中"],
  ["zh", { zh: "{" }, "k"],
])("a phone in %s", async (language, files: Record<string, string>, text) => {
  const read = async (key: string) => files[/(\w+)\.json$/.exec(key)![1]!] ?? Promise.reject(new Error("missing"));
  const assets = { url: String, text: read, bytes: () => Promise.reject(new Error("unused")) };
  await new TranslationService(assets, () => language).reload();
  expect(lookUpTranslation("k")).toBe(text);
});
