import { FramePull } from "../../../platform/frames/frame-pull.ts";
import { InTurn } from "../../../platform/waiting/in-turn.ts";
import { serveFunctions } from "../../../platform/workers/serve-functions.ts";
import { quarterTurn, pageDirection, type Point } from "../corners.ts";
import { openPicture, type Picture } from "./picture.ts";
import { TextEngine, type SeenLine } from "./text-engine.ts";

/** One line as the app's native side tells it. The corners are parts of the upright picture, named as the line is read. */
export type LineReply = {
  readonly text: string;
  readonly confidence: number;
  readonly topLeft: Point;
  readonly topRight: Point;
  readonly bottomLeft: Point;
  readonly bottomRight: Point;
  /** 1 when the line is upside down in its box. */
  readonly clsLabel: 0 | 1;
  readonly clsScore: number;
};

let engine: Promise<TextEngine> | undefined;
/** Workers beside this one that read letters. */
let helpers = 0;
/** One reading at a time: two would only make each other slow. */
const readings = new InTurn();
let frames: FramePull | undefined;
let newestPicture: Picture | undefined;

function load() {
  engine ??= TextEngine.load(helpers).catch((error: unknown) => {
    engine = undefined;
    throw error;
  });
  return engine;
}

function read(picture: Picture, isWanted = () => true): Promise<SeenLine[]> {
  return readings.do(async () => {
    const loaded = await load();
    return loaded.read(picture, async () => {
      await hearMessages();
      if (!isWanted()) throw new DOMException("A newer picture has come", "AbortError");
    });
  });
}

/** The next picture ends this reading, if somebody has called it off but the engine is still at it. */
async function readLive(picture: Picture) {
  newestPicture = picture;
  return (await read(picture, () => picture === newestPicture)).map((line) => toReply(line, picture));
}

const functions = {
  load: async (helpersThatFit: number) => {
    helpers = helpersThatFit;
    await load();
  },

  readPicture: readLive,

  /** The camera's frames come through this port from its worker. */
  watch: (port: MessagePort) => {
    frames = new FramePull(port);
  },

  /** The newest one, or the one that somebody keeps. */
  readFrame: async (id: number | undefined) => {
    if (!frames) throw new Error("The text engine sees no frames");
    return readLive(await frames.next({ fit: "whole", format: "rgb", ...(id !== undefined && { id }) }));
  },

  readFile: async (file: Blob) => {
    const picture = await openPicture(file);
    return (await read(picture)).map((line) => toReply(line, picture));
  },

  /** How far the picture is turned clockwise; nothing without print. */
  orientationOf: async (file: Blob) => {
    const lines = await read(await openPicture(file));
    const page = pageDirection(lines.map(({ corners }) => corners));
    return page && quarterTurn(page.along);
  },
};
export type TextEngineFunctions = typeof functions;

serveFunctions(functions);

function toReply({ text, confidence, corners, isTurned, turnScore }: SeenLine, { width, height }: Picture): LineReply {
  const [topLeft, topRight, bottomRight, bottomLeft] = corners.map(({ x, y }) => ({ x: x / width, y: y / height }));
  return {
    text,
    confidence,
    topLeft: topLeft!,
    topRight: topRight!,
    bottomLeft: bottomLeft!,
    bottomRight: bottomRight!,
    clsLabel: isTurned ? 1 : 0,
    clsScore: turnScore,
  };
}

/** The runtime never lets go of the thread by itself. */
function hearMessages() {
  return new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}
