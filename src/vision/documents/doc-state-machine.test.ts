import { afterEach, expect, test, vi } from "vitest";
import { setTranslations } from "../../core/language/translations.ts";
import { pause } from "../../platform/waiting/pause.ts";
import { createTestSpeech } from "../../speech/output/test-speech.ts";
import { DetectionException } from "./detection-exception.ts";
import { DocFrameEvent, DocStateMachine } from "./doc-state-machine.ts";
import { quadOf, type DocumentQuad } from "./document-quad.ts";

afterEach(() => void vi.useRealTimers());

const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);
const passed = (count: number) => pause(count * 1000);

function sheet(slant = 0): DocumentQuad {
  const corners = [
    { x: 0.1, y: 0.2 },
    { x: 0.9, y: 0.2 + slant },
    { x: 0.9, y: 0.7 + slant },
    { x: 0.1, y: 0.7 },
  ] as const;
  return quadOf(corners, 9 / 16);
}

/** A phone over a desk. Photo, cutting and reading take two seconds each. */
async function startScanner() {
  setTranslations({ A00126: "拍照失败，请重试", A00127: "识别失败，请稍后再试" });
  const { phone, manager } = await createTestSpeech();
  vi.useFakeTimers();
  const desk = {
    quads: [] as DocumentQuad[],
    lines: ["停水通知", "尊敬的各位住户："],
    isStill: true,
    hasCamera: true,
    hasFinder: true,
    isFull: false,
  };
  const files = new Set<string>();
  const sounds = new Set<string>();
  const told: string[] = [];
  const messages: string[] = [];
  const motion = { isOn: false };
  const machine: DocStateMachine<string> = new DocStateMachine<string>(
    {
      onBlocksDetected: (quads, status) => {
        const news = `${quads.length} ${status}`;
        if (told.at(-1) !== news) told.push(news);
      },
      onRecognitionStarted: () => told.push("reads"),
      onRecognitionEnded: () => told.push("has read"),
      onDocumentRead: (lines) => told.push(lines.join()),
      onError: ({ code, message }) => told.push(`${code}: ${message}`),
      onScanCompleted: (task) => told.push(`ended ${task}`),
    },
    {
      detection: {
        detectFromFrame: async () => {
          if (!desk.hasFinder) throw new DetectionException("当前平台检测器不可用", "CONFIG_ERROR");
          return desk.quads;
        },
        detectFromFile: async () => [],
        cropDocument: async (_, path) => {
          await passed(2);
          files.add(path);
          return path;
        },
      },
      camera: {
        waitForInitialization: async () => true,
        initializeCamera: async () => {},
        takePicture: async () => {
          await passed(2);
          if (!desk.hasCamera) return undefined;
          files.add("/temporary/photo.jpg");
          return "/temporary/photo.jpg";
        },
      },
      reader: {
        recognizeDocumentText: async () => {
          await passed(2);
          return desk.lines.map((text) => ({ text, confidence: 0.9 }));
        },
      },
      motion: {
        checkUserAccelerometer: async () => true,
        updateMotionThresholds: () => {},
        setStableDurationRequirement: () => {},
        configureStabilityHistory: () => {},
        resetStability: () => {},
        startMotionMonitoring: () => void (motion.isOn = true),
        stopMotionMonitoring: () => void (motion.isOn = false),
        get isDeviceStill() {
          return desk.isStill;
        },
        isStableLongEnough: true,
        describeStabilityStatus: () => "",
      },
      voice: manager.createSynthesizer(),
      sounds: {
        playSound: (event) => {
          sounds.add(event);
          return event;
        },
        stopSound: (id) => sounds.delete(id),
      },
      vibration: { mediumImpactFeedback: async () => void told.push("vibrates") },
      files: { temporaryDirectory: "/temporary", delete: async (path) => void files.delete(path) },
      photos: {
        moveFileToDirectory: async (_, path) => {
          if (desk.isFull) return undefined;
          files.delete(path);
          files.add("/documents/notice.jpg");
          return "/documents/notice.jpg";
        },
      },
      conversation: {
        addHumanMessage: async ({ parts }) => void messages.push(`photo ${parts.length}`),
        sendAgentMessage: async ({ parts }) => void messages.push(`text ${parts.length}`),
      },
    },
  );
  setInterval(() => machine.fire("scanDocument", new DocFrameEvent({ width: 1080, height: 1920 })), 33);
  const start = () => {
    machine.task = "scan";
    machine.fire("startScan");
  };
  const spoken = () => phone.spoken.map(({ text }) => text);
  return { machine, desk, files, sounds, told, messages, motion, start, spoken };
}

test("hints lead to a steady photo, whose text is handed over; then the next sheet is looked for", async () => {
  const { machine, desk, files, sounds, told, messages, motion, start, spoken } = await startScanner();
  start();
  await seconds(1);
  expect(told).toEqual([]);
  desk.quads = [sheet(0.12)];
  await seconds(0.5);
  expect(spoken()).toEqual(["右转"]);
  desk.isStill = false;
  desk.quads = [sheet()];
  await seconds(5);
  expect(new Set(spoken())).toEqual(new Set(["右转", "保持稳定"]));
  expect(motion.isOn).toBe(true);
  desk.isStill = true;
  await seconds(3);
  expect(sounds).toEqual(new Set(["loading"]));
  await seconds(5);
  expect(told).toEqual(["1 detected", "1 recognizing", "vibrates", "reads", "has read", "1 confirmed", "0 none", "停水通知,尊敬的各位住户："]); // prettier-ignore
  expect(sounds).toEqual(new Set(["bingo"]));
  expect(messages).toEqual(["photo 2", "text 3"]);
  expect([...files]).toEqual(["/documents/notice.jpg"]);
  expect([machine.currentState, motion.isOn]).toEqual(["reading", false]);
  machine.fire("returnFromReader");
  await seconds(5);
  // The user has time to change the sheet: nobody wants to have the same one read again.
  expect([machine.currentState, spoken().at(-1)]).toEqual(["scan", "继续扫描，请换下一页"]);
  desk.quads = [];
  await seconds(1.2);
  desk.quads = [sheet()];
  await seconds(1);
  expect(told.at(-1)).toBe("vibrates");
});

test("whoever holds the phone over nothing hears so", async () => {
  const { desk, start, spoken } = await startScanner();
  start();
  await seconds(2);
  expect(spoken()).toEqual([]);
  await seconds(5);
  expect(spoken()).toEqual(["没有看见文档", "没有看见文档"]);
  // A screen, a book or a wall is no sheet, however long it is held there.
  await seconds(13);
  expect(spoken().filter((text) => text === "没有看见文档，可以改用实时文字")).toHaveLength(1);
  const before = spoken().length;
  desk.quads = [sheet(0.12)];
  await seconds(4);
  expect(spoken().slice(before)).not.toContain("没有看见文档");
});

test.each([
  ["while the photo is taken", 1],
  ["while the sheet is cut out", 3],
  ["while it is read", 5],
])("a stop %s is one at once, and leaves nothing behind", async (_, after) => {
  const { machine, desk, files, sounds, told, messages, start } = await startScanner();
  desk.quads = [sheet()];
  start();
  await seconds(after);
  machine.requestStop();
  expect(sounds.size).toBe(0);
  expect(told.at(-1)).toBe("ended scan");
  const before = told.length;
  await seconds(10);
  expect([told.length, files.size, messages.length]).toEqual([before, 0, 0]);
  start();
  await seconds(8);
  expect(told.at(-1)).toBe("停水通知,尊敬的各位住户：");
});

test("a page whose photo can't be filed is read all the same", async () => {
  const { desk, files, told, start, spoken } = await startScanner();
  desk.quads = [sheet()];
  desk.isFull = true;
  start();
  await seconds(8);
  expect(told.at(-1)).toBe("停水通知,尊敬的各位住户：");
  expect(spoken()).not.toContain("没有识别到文字");
  expect(files.size).toBe(1);
});

test("what goes wrong is told, and no photo stays", async () => {
  const { machine, desk, files, told, start, spoken } = await startScanner();
  desk.quads = [sheet()];
  const { lines } = desk;
  desk.lines = [];
  start();
  await seconds(6.5);
  expect(spoken()).toContain("没有识别到文字");
  expect(files.size).toBe(0);
  desk.lines = lines;
  desk.hasCamera = false;
  await seconds(8);
  expect(told.at(-1)).toBe("CAMERA_TAKE_PICTURE_EXCEPTION: 拍照失败，请重试");
  machine.fire("exit");
  desk.hasFinder = false;
  start();
  await seconds(1);
  expect(told.at(-1)).toBe("UNKNOWN_APP_EXCEPTION: 识别失败，请稍后再试");
  expect(machine.currentState).toBe("error");
});
