import { Hono } from "hono";
import { cors } from "hono/cors";
import { getPath } from "hono/utils/url";
import { Accounts, requireLogin } from "./account/accounts.ts";
import { agreementRoom } from "./account/agreements.ts";
import { login } from "./account/login.ts";
import { SmsCodes } from "./account/sms-codes.ts";
import { chatRoom } from "./answers/chat.ts";
import { Explorations } from "./answers/explorations.ts";
import { imageRoom } from "./answers/image.ts";
import { ocrRoom } from "./answers/ocr.ts";
import { appReports } from "./app-reports.ts";
import type { CloudEnv } from "./cloud-env.ts";
import { deskControls } from "./desk/controls.ts";
import { Faults } from "./desk/faults.ts";
import { PhoneMessages } from "./desk/phone-messages.ts";
import { ReceivedCalls } from "./desk/received-calls.ts";
import { appOrigins, onlyOwnPages, onlyThisDesk } from "./desk/this-desk.ts";
import { Refusal, broken, codes, refuse, success } from "./envelope.ts";
import { Eye } from "./eye/eye.ts";
import { limitBody } from "./limit-body.ts";
import { makersPages } from "./makers-pages.ts";
import type { MindSettings } from "./mind/mind-settings.ts";
import { Mind } from "./mind/mind.ts";
import { placeRoom } from "./places/input-tips.ts";
import { speechRoom } from "./speech/recognition.ts";
import { SpeechTexts } from "./speech/speech-texts.ts";
import { type Clocks, transitRoom } from "./transit/transit-room.ts";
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
  "/api/v1/navigation/*",
  "/api/v1/chat",
  "/api/v1/image",
  "/api/v1/ocr",
];

/** Whether the local cloud, and not the app's own files, answers this address. */
export const isCloudPath = (url: string) => /^\/(?:api|local|kestrova)(?:[/?]|$)/.test(url);

/** Longer than any call that holds neither a photo nor a recording. */
const largestBody = 100_000;
const largerBodies: readonly [path: RegExp, bytes: number][] = [
  // A photo, or a conversation with two of them, as text.
  [/^\/api\/v1\/(?:chat|image|ocr)$/, 20_000_000],
  [/\/asrservice\//, 6_000_000],
];
const longestPhoneName = 64;

export type LocalCloudOptions = {
  /** What somebody at the desk must know: login codes and faults. */
  readonly print?: (line: string) => void;
  /** A line for each call. */
  readonly printCall?: (line: string) => void;
  /** A language model that answers in place of the service's own few sentences. */
  readonly mind?: MindSettings | undefined;
  /** Scales the natural pauses of streamed answers: 1 is natural, 0 is none. */
  readonly pauses?: number;
};

export function createLocalCloud({
  print = console.log,
  printCall,
  pauses = 1,
  mind: settings,
}: LocalCloudOptions = {}): Hono<CloudEnv> {
  const accounts = new Accounts();
  const messages = new PhoneMessages();
  const faults = new Faults();
  const texts = new SpeechTexts();
  const updates: Updates = new Map();
  const clocks: Clocks = new Map();
  const eye = new Eye();
  const mind = settings && new Mind({ print, ...settings });
  const sight = { eye, mind, explorations: new Explorations(), pauses };

  // Clients join "…/api/" and "/v1/…" as texts, so that slashes may be doubled.
  const cloud = new Hono<CloudEnv>({ getPath: (request) => getPath(request).replace(/\/{2,}/g, "/") });
  const received = new ReceivedCalls(({ method, path }) =>
    cloud.routes.some((route) => route.method === method && route.path === path),
  );

  const printFault = (error: unknown) => {
    if (error instanceof Refusal) return print(error.message);
    if (!(error instanceof Error)) return print("Unknown fault");
    // An error's message may quote what was sent: only where it happened is told.
    const places = error.stack?.match(/^ {4}at .+$/gm)?.slice(0, 5) ?? [];
    print([error.name, ...places].join("\n"));
  };
  cloud.onError((error, c) => {
    if (error instanceof Refusal) return refuse(c, error);
    // Whoever has hung up hears nothing of it.
    if (!c.req.raw.signal.aborted) printFault(error);
    return refuse(c, broken);
  });
  cloud.notFound((c) => refuse(c, new Refusal(404, codes.notFound, "没有这个地址")));

  cloud.use(async (c, next) => {
    const started = performance.now();
    await next();
    printCall?.(`${c.req.method} ${c.req.path} ${c.res.status} ${Math.round(performance.now() - started)} ms`);
  });
  cloud.use(async (c, next) => {
    c.set("printFault", printFault);
    c.set("phone", (c.req.header("X-Phone") ?? c.req.query("phone") ?? "desk").slice(0, longestPhoneName));
    await next();
  });
  const limit = limitBody((path) => largerBodies.find(([large]) => large.test(path))?.[1] ?? largestBody);
  cloud.use("/local/*", onlyThisDesk, limit);
  cloud.use("/api/*", onlyOwnPages, cors({ origin: appOrigins }));
  // Public texts, shown in frames that have no origin.
  cloud.use("/kestrova/*", cors());
  // Nobody reads what a stranger sends.
  for (const path of needLogin) cloud.use(path, faults.unlessPlayed(requireLogin(accounts)));
  for (const path of ["/api/*", "/kestrova/*"]) cloud.use(path, limit, received.note, faults.play);
  for (const path of needLogin) cloud.use(path, requireLogin(accounts));

  for (const path of ["/api", "/api/", "/api/v1/health/check"])
    cloud.get(path, (c) => success(c, { service: "local" }));
  cloud.route("/api/v1", login(accounts, new SmsCodes(), messages, print));
  cloud.route("/api/v1", agreementRoom());
  cloud.route("/api/v1", updateRoom(updates));
  cloud.route("/api/v1", appReports());
  cloud.route("/api/v1", chatRoom(sight, print));
  cloud.route("/api/v1", imageRoom(sight));
  cloud.route("/api/v1", ocrRoom(eye));
  cloud.route("/api/v1", placeRoom());
  cloud.route("/api/v1", transitRoom(clocks));
  cloud.route("/api", speechRoom(texts, mind));
  cloud.route("/kestrova", makersPages());
  cloud.route("/local", deskControls({ accounts, messages, faults, texts, updates, clocks, received }));
  return cloud;
}
