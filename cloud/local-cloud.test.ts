/*
 * Drives a locally started cloud over real HTTP, the way the app's phones, a browser and the
 * desk's controls would, and checks statuses, bodies and the timing of streams. One cloud serves
 * nearly all the tests, so each test takes phones under names of its own, which keeps logins,
 * faults and received calls apart. A typical test logs its phone in, prepares the service through
 * a path under /local, calls the API path and then compares the answer or what the desk says it
 * received. Small builders make the valid bodies, and the tables of faulty requests bend those
 * bodies in one place.
 */
import { get } from "node:http";
import { encode } from "jpeg-js";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { startCloud } from "./test-cloud.ts";

/**
 * Filled by the print callback of the shared cloud. The account test reads the second SMS code
 * from here, and afterwards searches the same lines for things that must not be logged.
 */
const log: string[] = [];
/**
 * Set in beforeAll, so it can be used inside test bodies but not in the tables of test.each, which
 * are evaluated while the tests are still being collected.
 */
let cloud: Awaited<ReturnType<typeof startCloud>>;
beforeAll(async () => {
  cloud = await startCloud({ print: (line) => void log.push(line) });
});
afterAll(() => cloud.close());
// The account test replaces the clock. Restoring it here rather than at that test's end also
// covers a failed expectation, after which the later tests would otherwise run with a Date that
// stands still.
afterEach(() => void vi.useRealTimers());

/**
 * The encoder wants four bytes a pixel, so 64 by 96 takes a buffer of 24576 bytes. Filling it with
 * one value gives an even grey and a short data URL.
 */
function picture(width: number, height: number) {
  const base64 = encode({ width, height, data: Buffer.alloc(width * height * 4, 200) }, 95).data.toString("base64");
  return { type: "image_url", image_url: { url: `data:image/jpeg;base64,${base64}` } };
}

/**
 * Builds an AAC recording in ADTS frames whose payload is zeros. The defaults describe a valid
 * file; each option spoils or changes one property. The header code below holds for up to 3
 * channels and frames shorter than 2048 bytes, because the higher bits of both fields are left at
 * 0.
 */
function recording({ sampleRateIndex = 8, channels = 1, cutOff = 0, frameLength = 107 } = {}) {
  const frame = Buffer.alloc(frameLength);
  // The seven header bytes: sync word, MPEG-4 without checksum, then the low-complexity profile
  // with the sample rate index, the channels, and the frame length spread over three bytes. For
  // 107 the length gives 107 >> 3 = 13 in one byte and 107 & 7 = 3 in the top bits of the next,
  // which is 0x7f with the filler; a reader gets back 13 * 8 + 3 = 107.
  frame.set([
    0xff,
    0xf1,
    (1 << 6) | (sampleRateIndex << 2),
    (channels << 6) | 0,
    frameLength >> 3,
    ((frameLength & 7) << 5) | 0x1f,
    0xfc,
  ]);
  // A frame holds 1024 samples and index 8 means 16000 a second, so 125 frames last 125 * 1024 /
  // 16000 = 8 seconds, the length the speech test expects.
  const bytes = Buffer.concat(Array<Buffer>(125).fill(frame));
  const form = new FormData();
  // With a cutOff of 3 the last frame has 104 bytes left while its header still promises 107.
  form.set("file", new File([bytes.subarray(0, bytes.length - cutOff)], "voice.aac"));
  return form;
}

const photo = picture(64, 96);
/**
 * Spread first in both builders, so that kestrova_revision is the first key of the JSON. The order
 * matters: the same chat body with its keys reversed is refused under that name.
 */
const agent = { kestrova_revision: "1", session: "" };
const look = (text: string, image: unknown) => ({
  ...agent,
  scene: "default",
  user_prompt: { role: "user", content: [{ type: "text", text }, image] },
  stream: true,
});
/**
 * The history is unknown[] so that tests can pass entries the service must refuse, such as a
 * million plain numbers.
 */
const chat = (question: string, history: unknown[] = []) => ({
  ...agent,
  history,
  user_prompt: { role: "user", content: question },
  stream: true,
});

/** The texts of a streamed answer, read as a client reads them. */
async function textsOf(response: Response): Promise<string[]> {
  // Waits for the whole response to end, so the time spent here includes any silence and a late
  // close. Lines without the data prefix, such as the blank ones between events, are dropped.
  const lines = (await response.text()).split("\n").filter((line) => line.startsWith("data: "));
  return lines.flatMap((line) => {
    if (line === "data: [DONE]") return [];
    try {
      const event = JSON.parse(line.slice(6)) as { choices: [{ delta: { content?: string } }] };
      // An event without content yields an empty array, which flatMap removes, so the result holds
      // nothing but pieces of text.
      return event.choices[0].delta.content ?? [];
    } catch {
      // Keeps the place of a line that isn't JSON, so a test can tell between which pieces it
      // came.
      return "broken line";
    }
  });
}

test("one account from the SMS code to its deletion", async () => {
  // Date alone is faked and stands still until the test sets it. Real timers keep running, since
  // the network and the streams depend on them.
  vi.useFakeTimers({ toFake: ["Date"] });
  const phone = cloud.phone("sms");
  const send = async (path: string, body: unknown) => (await phone.post(`/api/v1/${path}`, body)).json();
  const mobile = "13800138000";
  // Opened before a code is asked for, so that the listener is already there when the message is
  // sent.
  const messages = await phone.call("/local/messages");

  expect(await send("auth/otp/request", { mobile: "12800138000" })).toMatchObject({ code: 1009002 });
  expect(await send("auth/otp/request", { mobile })).toMatchObject({
    code: 0,
    data: { masked_mobile: "138****8000", cooldown_seconds: 60 },
  });
  // The clock hasn't moved since the request above, so this one falls within the 60 seconds of
  // cooldown.
  expect(await send("auth/otp/request", { mobile })).toMatchObject({ code: 1009005 });

  const reader = messages.body!.pipeThrough(new TextDecoderStream()).getReader();
  let received = "";
  // A message may arrive in several chunks. The JSON is flat, so its first closing brace shows
  // that the code is complete.
  while (!received.includes("}")) received += (await reader.read()).value;
  await reader.cancel();
  const { code } = JSON.parse(/data: (.+)/.exec(received)![1]!) as { code: string };

  // Differs from the real code even when that happens to be all zeros.
  const wrong = code === "000000" ? "000001" : "000000";
  for (let attempt = 0; attempt < 5; attempt++) {
    expect(await send("auth/otp/verify", { mobile, code: wrong })).toMatchObject({ code: 1009002 });
  }
  // Five wrong attempts have used the code up: now even the right one is refused, and with a
  // different error code than a wrong one.
  expect(await send("auth/otp/verify", { mobile, code })).toMatchObject({ code: 1009008 });

  // One second more than the cooldown, so a new code may be requested.
  vi.setSystemTime(Date.now() + 61_000);
  await send("auth/otp/request", { mobile });
  // The log holds the first code as well, hence the search from the end.
  const newCode = /^SMS code: (\d{6})$/.exec(log.findLast((line) => line.startsWith("SMS"))!)![1]!;
  // The code is still good 299 seconds after it was sent. It works once: the same call repeated
  // below is refused like a wrong code.
  vi.setSystemTime(Date.now() + 299_000);
  const login = (await send("auth/otp/verify", { mobile, code: newCode })) as {
    data: { access_token: string; user_info: { uid: string } };
  };
  expect(login).toMatchObject({ code: 0, data: { user_info: { is_first_login: true, masked_mobile: "138****8000" } } });
  expect(await send("auth/otp/verify", { mobile, code: newCode })).toMatchObject({ code: 1009002 });

  phone.useToken(`Bearer ${login.data.access_token}`);
  const user_id = login.data.user_info.uid;
  const pending = async () =>
    ((await send("agreements/pending", { user_id })) as { data: { pending_agreements: { title: string }[] } }).data
      .pending_agreements;
  expect((await pending()).map(({ title }) => title)).toEqual(["用户服务协议", "隐私政策"]);
  const signature = { agreement_id: "1", sign_time: Date.now(), user_id, ext_params: {} };
  expect(await send("agreements/sign", signature)).toMatchObject({ code: 0 });
  // Signing the same agreement again is an error and changes nothing: of the two agreements one
  // remains pending.
  expect(await send("agreements/sign", signature)).toMatchObject({ code: 1001006 });
  expect(await pending()).toHaveLength(1);
  // A token opens the agreements of its own account and no other's.
  expect((await phone.post("/api/v1/agreements/pending", { user_id: "somebody" })).status).toBe(403);

  expect(await send("auth/delete", { reason: "用户主动注销" })).toMatchObject({ code: 0 });
  const gone = await phone.call("/api/v1/user/profile");
  expect([gone.status, await gone.json()]).toMatchObject([401, { code: 1009007, data: { account: "deleted" } }]);

  // The codes are there to be read, and one in thousands holds the number's end.
  const written = log.filter((line) => !line.startsWith("SMS code: ")).join("\n");
  // The last four digits are searched for on their own, so even the masked form of the number
  // would fail here if it were logged.
  for (const secret of [mobile, "8000", login.data.access_token]) expect(written).not.toContain(secret);
});

test("a one-click login, the test user's stores and a logout", async () => {
  const phone = cloud.phone("one-click");
  // The number is carried inside the login token itself: the token used below ends in a number
  // whose masked form is 139****2222.
  const logIn = async (login_token: string) => phone.post("/api/v1/auth/login", { auth: { login_token } });
  expect((await logIn("other-1")).status).toBe(401);
  expect(await (await logIn("local-13911112222-x")).json()).toMatchObject({
    data: {
      expires_in: expect.any(Number) as number,
      user_info: { masked_mobile: "139****2222", is_first_login: true },
    },
  });

  const { preferences, secrets } = await phone.logIn();
  expect(preferences).toMatchObject({ privacy_consent_agreed: true, app_initialized_flag: true });
  // The store keeps the user as a JSON string, and the parsed object serves directly as the body
  // of the next request.
  const user = JSON.parse(secrets.user_info) as { user_id: string };
  expect(await (await phone.post("/api/v1/agreements/pending", user)).json()).toMatchObject({
    data: { pending_agreements: [] },
  });
  expect((await phone.post("/api/v1/auth/logout", { logout_all: false })).status).toBe(200);
  // The first logout has ended the token, so the second is no longer let in.
  expect((await phone.post("/api/v1/auth/logout", { logout_all: false })).status).toBe(401);
});

test.each([
  ["v1/auth/login", { auth: {} }, "auth.login_token"],
  ["v1/auth/otp/request", { mobile: 13800138000 }, "mobile"],
  ["v1/agreements/sign", { agreement_id: "1", sign_time: "now", user_id: "", ext_params: {} }, "sign_time"],
  ["v1/update/check", { client_name: "a" }, "os_version"],
  ["v1/eventbus/events", { event_id: "1", event_type: "a", event_payload: "{", created_at: 1 }, "event_payload"],
  ["v1/intent", { user_input: " ", scene: "navigation" }, "user_input"],
  ["v1/chat", Object.fromEntries(Object.entries(chat("你好")).toReversed()), "kestrova_revision"],
  ["v1/chat", { ...chat("你好"), history: [{ role: "system", content: "" }] }, "history.0.role"],
  ["v1/chat", { ...chat("你好"), stream: undefined }, "stream"],
  ["v1/image", look("", photo), "user_prompt.content.0.text"],
  [
    "v1/image",
    look(" ", { type: "image_url", image_url: { url: "data:image/jpeg;base64,/9j/4AAQ" } }),
    "user_prompt.content",
  ],
  ["v1/image", { ...chat("它多大"), scene: "default", history: undefined }, "history"],
  ["v1/ocr", { ...look("请识别图片中的文字内容", photo), history: [1] }, "history"],
  ["v1/asrservice/recognize", new FormData(), "file"],
  ["v1/asrservice/recognize", recording({ sampleRateIndex: 4 }), "file: 采样率是 44100"],
  ["v1/asrservice/recognize", recording({ channels: 2 }), "file: 声道数是 2"],
  ["v1/asrservice/recognize", recording({ cutOff: 3 }), "file: 最后一帧"],
  ["v2/asrservice/recognize", recording(), "enable_intent"],
])("%s refuses a faulty request and names the field", async (path, body, named) => {
  const phone = cloud.phone("faulty");
  // Without a login these paths could answer 401 before they look at the body, and the 400 would
  // prove nothing.
  await phone.logIn();
  const response = await phone.post(`/api/${path}`, body);
  expect(response.status).toBe(400);
  expect(((await response.json()) as { message: string }).message).toContain(named);
});

test("the desk hears what came with a call, and nothing that could be long", async () => {
  const phone = cloud.phone("received");
  expect((await phone.post("/api/v1/chat", chat("你好"))).status).toBe(401);
  await phone.logIn();
  // The call below gets an empty stream instead of an answer; the desk must have noted it all the
  // same.
  await phone.post("/local/faults", { path: "v1/image", stream: { empty: true } });
  const history = [{ role: "assistant", content: "好的" }];
  // The 5000 characters of the note alone would exceed the limit of 1000 checked below. The
  // history is likewise reported by its length and the picture by its size.
  await phone.post("/api/v1/image", { ...look(" ", photo), history, note: "x".repeat(5000) });
  const received = await (await phone.call("/local/received?path=v1/image")).json();
  expect(received).toMatchObject({
    times: 1,
    token: true,
    history: 1,
    picture: { width: 64, height: 96 },
    values: { scene: "default", stream: true },
  });
  expect(JSON.stringify(received).length).toBeLessThan(1000);
  await phone.post("/api/v1/unknown", { scene: "default" });
  expect(await (await phone.call("/local/received?path=v1/unknown")).json()).toEqual({ times: 0 });
});

test("recognition gives the texts set for the phone, one a request", async () => {
  const phone = cloud.phone("speech");
  await phone.logIn();
  const recognize = async (path: string, fields = {}) => {
    const form = recording();
    // Form fields travel as text, so a boolean or a number is turned into a string first.
    for (const [name, value] of Object.entries(fields)) form.set(name, String(value));
    return ((await (await phone.post(`/api/${path}`, form)).json()) as { data: unknown }).data;
  };
  expect(await recognize("v1/asrservice/recognize")).toEqual({ text: "这是什么" });
  await phone.post("/local/speech", { texts: ["你好", "带我去人民广场"] });
  expect(await recognize("v1/asrservice/recognize")).toEqual({ text: "你好" });
  const history = JSON.stringify([{ role: "user", content: "你好" }]);
  // The last of the texts isn't used up: both rounds get it again, because nothing follows it in
  // the list.
  for (let time = 0; time < 2; time++) {
    expect(await recognize("v2/asrservice/recognize", { scene: "navigation", enable_intent: "true", history })).toEqual(
      {
        text: "带我去人民广场",
        intent: {
          type: "function_call",
          function_call: { name: "calculate_routes", arguments: { destination: "人民广场" } },
        },
      },
    );
  }
  expect(await (await phone.call("/local/received?path=v2/asrservice/recognize")).json()).toMatchObject({
    history: 1,
    file: { name: "voice.aac", seconds: 8 },
  });
  // Frames of 11 bytes leave 4 after the header. The recording is still valid, but so small a
  // payload counts as silence and gives an empty text instead of an error.
  const silence = await phone.post("/api/v1/asrservice/recognize", recording({ frameLength: 11 }));
  expect(await silence.json()).toMatchObject({ code: 0, text: "" });
});

test("an answer arrives while it is still being written", async () => {
  // A cloud of its own, because this test needs pauses between the pieces. It must close it
  // itself, as afterAll closes just the shared one.
  const slow = await startCloud({ pauses: 1 });
  const phone = slow.phone("stream");
  await phone.logIn();
  const response = await phone.post("/api/v1/chat", chat("你好"));
  expect(response.headers.get("Content-Type")).toContain("text/event-stream");
  const arrivals: number[] = [];
  for await (const _ of response.body!) arrivals.push(performance.now());
  expect(arrivals.length).toBeGreaterThan(10);
  // An answer that was collected first and sent at the end would arrive almost at once, so the
  // time between first and last chunk shows real streaming.
  expect(arrivals.at(-1)! - arrivals[0]!).toBeGreaterThan(300);
  await slow.close();
});

test("faults are played for one phone, path and number of calls", async () => {
  const phone = cloud.phone("faults");
  await phone.logIn();
  const status = async (path: string) => (await phone.call(path)).status;
  await phone.post("/local/faults", { path: "v1/user/profile", times: 2, status: 502, body: { message: "坏了" } });
  // Faults for one path queue up in the order they were set, and the path may be given with or
  // without its /api/ prefix. The first covers two calls and this one, without times, a single
  // call: 502, 502, 400, then the normal 200.
  await phone.post("/local/faults", { path: "/api/v1/user/profile", status: 400, body: { code: 1009007 } });
  await phone.post("/local/faults", { path: "", status: 503 });
  const other = cloud.phone("no faults");
  await other.logIn();
  expect((await other.call("/api/v1/user/profile")).status).toBe(200);
  expect([await status("/api//"), await status("/api//"), await status("/api")]).toEqual([503, 200, 200]);
  const statuses = [];
  for (let time = 0; time < 4; time++) statuses.push(await status("/api/v1/user/profile"));
  expect(statuses).toEqual([502, 502, 400, 200]);

  await phone.post("/local/faults", { path: "v1/user/profile", status: 500 });
  await phone.call("/local/faults", { method: "DELETE" });
  expect(await status("/api/v1/user/profile")).toBe(200);
  // An unknown stream option is refused, so a misspelt fault can't pass for one that was set.
  expect((await phone.post("/local/faults", { path: "v1/chat", stream: { silent: 5 } })).status).toBe(400);
});

const pieces = ["没", "有新的", "内容"];
// Each row has the fault, the texts a client should end up with, and the least number of
// milliseconds the whole answer must take.
test.each([
  [{ pieces }, pieces, 0],
  [{ pieces, empty: true }, [], 0],
  [{ pieces, breakLine: true }, ["没", "broken line", "有新的", "内容"], 0],
  [{ pieces, splitBytes: true }, pieces, 0],
  [{ pieces, silenceBefore: 150 }, pieces, 150],
  [{ pieces, silenceAfter: { piece: 3, ms: 150 } }, pieces, 150],
  [{ pieces, lateClose: 150 }, pieces, 150],
])("a stream is played as %j", async (stream, texts, silence) => {
  const phone = cloud.phone("stream faults");
  await phone.logIn();
  await phone.post("/local/faults", { path: "v1/chat", stream });
  // Taken after the fault is set, so that the measured time covers the chat call alone.
  const started = performance.now();
  expect(await textsOf(await phone.post("/api/v1/chat", chat("你好")))).toEqual(texts);
  expect(performance.now() - started).toBeGreaterThanOrEqual(silence);
});

test("a stream breaks off, and cuts a character in two", async () => {
  const phone = cloud.phone("bytes");
  await phone.logIn();
  const read = async (stream: object) => {
    await phone.post("/local/faults", { path: "v1/chat", stream });
    const chunks: Uint8Array[] = [];
    const response = await phone.post("/api/v1/chat", chat("你好"));
    // Turns the way the stream ended into a value, so the chunks that came before a break are kept
    // for the checks.
    const ended = await (async () => {
      for await (const chunk of response.body!) chunks.push(chunk);
    })().then(
      () => "closed",
      () => "broken",
    );
    return { ended, chunks, text: Buffer.concat(chunks).toString() };
  };
  const dropped = await read({ pieces, dropAfter: 2 });
  expect(dropped.ended).toBe("broken");
  expect(dropped.text).toContain("有新的");
  expect(dropped.text).not.toContain("内容");

  const { ended, chunks } = await read({ pieces, splitBytes: true });
  expect(ended).toBe("closed");
  const strict = new TextDecoder("utf-8", { fatal: true });
  // Each chunk is decoded by itself and the decoder is strict, so it throws when a chunk begins or
  // ends inside a character. The table above shows that the joined bytes are still correct.
  expect(() => chunks.map((chunk) => strict.decode(chunk))).toThrow();
});

const megabytes = (count: number) => "x".repeat(count * 1_000_000);

/** Its connection is never used again: the service closes it when it has refused what still comes. */
const once = { Connection: "close", "Content-Type": "application/json" };
const large = (count: number) => ({ method: "POST", body: megabytes(count), headers: once });
/** A body that doesn't tell its length. */
const unmeasured = (count: number): { method: string; headers: typeof once } => {
  // The length of a stream isn't known beforehand, so fetch sends it in chunks without a
  // Content-Length. Such a body needs duplex set to half.
  const body = new Blob([megabytes(count)]).stream();
  return Object.assign({ method: "POST", headers: once }, { body, duplex: "half" });
};

/** Each scan is decoded over the whole picture, also an empty one. */
function pictureOfScans(count: number) {
  const jpeg = encode({ width: 640, height: 480, data: Buffer.alloc(640 * 480 * 4, 200) }, 90).data;
  // Finds the start-of-scan marker. The marker and its header take 14 bytes for three colour
  // components, and copies of them without picture data go in before the real scan. 40,000 copies
  // add just 560,000 bytes.
  const at = jpeg.indexOf(Buffer.from([0xff, 0xda]));
  const scans = Array<Buffer>(count).fill(jpeg.subarray(at, at + 14));
  const base64 = Buffer.concat([jpeg.subarray(0, at), ...scans, jpeg.subarray(at)]).toString("base64");
  return { type: "image_url", image_url: { url: `data:image/jpeg;base64,${base64}` } };
}

/** One of them used to take a minute. */
test("attacks are refused at once, and others are served meanwhile", { timeout: 30_000 }, async () => {
  const phone = cloud.phone("attacker");
  const stranger = cloud.phone("stranger");
  await phone.logIn();
  const others = async () => (await cloud.phone("other").call("/api/v1/health/check")).status;
  // About six megabytes of tiny fields: small enough for the size limit of the image path, so that
  // a stranger gets 401 and a logged-in phone 400 instead of 413.
  const fields = `{"kestrova_revision":"1"${',"a":1'.repeat(1_000_000)}}`;
  const deep = "[".repeat(100_000) + "]".repeat(100_000);
  // The requests are functions, so each is sent when its turn comes and not while the table is
  // built.
  const attacks: [status: number, attack: () => Promise<Response>][] = [
    [413, () => stranger.call("/api/v1/nowhere", large(21))],
    [413, () => stranger.call("/api/v1/nowhere", unmeasured(21))],
    [413, () => stranger.call("/api/v1/auth/login", large(1))],
    [404, () => stranger.call("/api/v1/nowhere", { ...large(0), body: "x".repeat(90_000) })],
    [401, () => stranger.call("/api/v1/image", { ...large(0), body: fields })],
    [400, () => phone.call("/api/v1/image", { ...large(0), body: fields })],
    [400, () => phone.post("/api/v1/image", look(" ", pictureOfScans(40_000)))],
    [400, () => phone.post("/api/v1/chat", chat(".".repeat(200_000) + "a"))],
    [400, () => phone.post("/api/v1/intent", { user_input: "从去".repeat(10_000), scene: "navigation" })],
    [400, () => phone.post("/api/v1/chat", chat("你好", Array<number>(1_000_000).fill(1)))],
    [400, () => phone.call("/api/v1/chat", { method: "POST", body: deep })],
    [413, () => phone.call("/local/faults", { method: "POST", body: `{"path":"v1/chat","body":${deep}}` })],
  ];
  for (const [status, attack] of attacks) {
    // On a busy machine the door may close before the sender has looked: that is a refusal, too.
    const answer = attack().then(
      (response) => response.status,
      (error: unknown) => (status === 400 ? error : status),
    );
    // The health check is sent while the request is still under way, so a service that is blocked
    // by it delays both. Where 400 is due, a failed connection stays an error in the result and
    // doesn't match.
    expect(await Promise.all([answer, others()])).toEqual([status, 200]);
  }
});

test.each<[headers: Record<string, string>, api: number, desk: number]>([
  [{}, 200, 200],
  [{ Host: "localhost:4173", Origin: "http://localhost:4173" }, 200, 200],
  [{ "Sec-Fetch-Site": "same-origin" }, 200, 200],
  [{ Origin: "https://app.kestrova.example" }, 200, 403],
  [{ Origin: "http://elsewhere.example" }, 403, 403],
  [{ Origin: "null" }, 403, 403],
  [{ "Sec-Fetch-Site": "cross-site" }, 403, 403],
  // A name of somebody else's that was given this machine's address.
  [{ Host: "elsewhere.example", Origin: "http://elsewhere.example" }, 403, 403],
])("with %j the service answers %d, the desk's controls %d", async (headers, ...expected) => {
  // fetch doesn't let anybody choose the host.
  const ask = (path: string) =>
    new Promise<number | undefined>((resolve, reject) => {
      get(`${cloud.origin}${path}`, { headers }, (response) => {
        // The body isn't needed, but it must be drained for the connection to be released.
        response.resume();
        resolve(response.statusCode);
      }).on("error", reject);
    });
  expect([await ask("/api/v1/health/check"), await ask("/local/received?path=v1/chat")]).toEqual(expected);
});

test("the maker's pages and the answer to the update check", async () => {
  const phone = cloud.phone("pages");
  const json = async (path: string) => (await phone.call(path)).json();
  const questions = (await json("/kestrova/qalist?lang=zh")) as {
    data: { topMenuItems: { title: string; url: string }[] };
  };
  const about = (await json("/kestrova/aboutus?lang=zh")) as { req: typeof questions };
  expect(questions.data.topMenuItems).toHaveLength(6);
  for (const { title, url } of [...questions.data.topMenuItems, ...about.req.data.topMenuItems]) {
    // Fetched by the address exactly as given, without the phone, so the menus must hold complete
    // URLs that open without a login.
    const page = await (await fetch(url)).text();
    expect(page).toContain(`<h1>${title}</h1>`);
    // Catches a missing value or a whole object that was put into a page's text.
    expect(page).not.toMatch(/undefined|\[object/);
  }
  const code = await phone.call("/kestrova/image/customcontact-work-weixin-qr");
  // A PNG file begins with a byte that isn't text, followed by these three letters.
  expect(
    Buffer.from(await code.arrayBuffer())
      .subarray(1, 4)
      .toString(),
  ).toBe("PNG");

  const check = {
    client_name: "com.kestrova.app",
    client_version: "1.0.0",
    channel_id: "other",
    last_check_version: "1.0.0",
    last_check_time: 0,
    client_platform: "Android",
    os_version: "14",
  };
  const offered = async (last_check_version = "1.0.0") => {
    const answer = await phone.post("/api/v1/update/check", { ...check, last_check_version });
    return ((await answer.json()) as { data: { hasUpdate: boolean } }).data.hasUpdate;
  };
  expect(await offered()).toBe(false);
  await phone.post("/local/update", { version: "1.0.0" });
  expect(await offered()).toBe(false);
  await phone.post("/local/update", { version: "1.0.10" });
  // A version the phone has already checked isn't offered again, while a phone that last saw 1.0.0
  // gets it. A forced update, below, ignores this and is offered each time.
  expect([await offered(), await offered("1.0.10")]).toEqual([true, false]);
  await phone.post("/local/update", { version: "1.0.10", updateType: "FORCE" });
  expect(await offered("1.0.10")).toBe(true);
});
