import { Hono } from "hono";
import { cors } from "hono/cors";
import { getPath } from "hono/utils/url";
import { Accounts, requireLogin } from "./account/accounts.ts";
import { agreementRoom } from "./account/agreements.ts";
import { login } from "./account/login.ts";
import { SmsCodes } from "./account/sms-codes.ts";
import { chatRoom } from "./answers/chat.ts";
import { imageRoom } from "./answers/image.ts";
import { ocrRoom } from "./answers/ocr.ts";
import { appReports } from "./app-reports.ts";
import type { CloudEnv } from "./cloud-env.ts";
import { deskControls } from "./desk/controls.ts";
import { Faults } from "./desk/faults.ts";
import { PhoneMessages } from "./desk/phone-messages.ts";
import { ReceivedCalls } from "./desk/received-calls.ts";
import { Refusal, codes, refuse, success } from "./envelope.ts";
import { makersPages } from "./makers-pages.ts";
import { speechRoom } from "./speech/recognition.ts";
import { SpeechTexts } from "./speech/speech-texts.ts";
import { type Updates, updateRoom } from "./updates.ts";

const needLogin = [
  "/api/v1/auth/logout",
  "/api/v1/auth/delete",
  "/api/v1/user/*",
  "/api/v1/agreements/*",
  "/api/v1/feedback",
  "/api/v1/asrservice/*",
  "/api/v2/asrservice/*",
  "/api/v1/intent",
  "/api/v1/chat",
  "/api/v1/image",
  "/api/v1/ocr",
];

/** Whether the local cloud, and not the app's own files, answers this address. */
export const isCloudPath = (url: string) => /^\/(?:api|local|kestrova)(?:[/?]|$)/.test(url);

export type LocalCloudOptions = {
  readonly print?: (line: string) => void;
  /** Scales the natural pauses of streamed answers: 1 is natural, 0 is none. */
  readonly pauses?: number;
};

export function createLocalCloud({ print = console.log, pauses = 1 }: LocalCloudOptions = {}): Hono<CloudEnv> {
  const accounts = new Accounts();
  const messages = new PhoneMessages();
  const faults = new Faults();
  const texts = new SpeechTexts();
  const updates: Updates = new Map();
  const received = new ReceivedCalls();

  // Clients join "…/api/" and "/v1/…" as texts, so that slashes may be doubled.
  const cloud = new Hono<CloudEnv>({ getPath: (request) => getPath(request).replace(/\/{2,}/g, "/") });

  cloud.onError((error, c) => {
    if (error instanceof Refusal) return refuse(c, error);
    // An error's message may quote what was sent: only where it happened goes to the log.
    print(
      `${error.name}\n${
        error.stack
          ?.match(/^ {4}at .+$/gm)
          ?.slice(0, 5)
          .join("\n") ?? ""
      }`,
    );
    return refuse(c, new Refusal(500, codes.serviceFault, "本地测试服务出错"));
  });
  cloud.notFound((c) => refuse(c, new Refusal(404, codes.notFound, "没有这个地址")));

  cloud.use(async (c, next) => {
    const started = performance.now();
    await next();
    print(`${c.req.method} ${c.req.path} ${c.res.status} ${Math.round(performance.now() - started)} ms`);
  });
  cloud.use(async (c, next) => {
    c.set("phone", c.req.header("X-Phone") ?? c.req.query("phone") ?? "desk");
    await next();
  });
  for (const path of ["/api/*", "/kestrova/*"]) cloud.use(path, cors(), received.note, faults.play);
  for (const path of needLogin) cloud.use(path, requireLogin(accounts));

  for (const path of ["/api", "/api/", "/api/v1/health/check"])
    cloud.get(path, (c) => success(c, { service: "local" }));
  cloud.route("/api/v1", login(accounts, new SmsCodes(), messages, print));
  cloud.route("/api/v1", agreementRoom());
  cloud.route("/api/v1", updateRoom(updates));
  cloud.route("/api/v1", appReports());
  cloud.route("/api/v1", chatRoom(pauses));
  cloud.route("/api/v1", imageRoom(pauses));
  cloud.route("/api/v1", ocrRoom());
  cloud.route("/api", speechRoom(texts));
  cloud.route("/kestrova", makersPages());
  cloud.route("/local", deskControls({ accounts, messages, faults, texts, updates, received }));
  return cloud;
}
