import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WatchedPicture } from "./finder/light-watch.ts";
import type { TrafficLight } from "./finder/traffic-light.ts";
import { lamp, startOutputs } from "./test-outputs.ts";
import type { FrameSelection } from "./traffic-light-frame-source.ts";
import { TrafficLightPipeline, type PipelineEvent } from "./traffic-light-pipeline.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Notice = { readonly name: string; readonly score: number };
type Look = {
  readonly frame: Notice;
  readonly early: (lights: TrafficLight[]) => void;
} & PromiseWithResolvers<WatchedPicture>;

const seen = (...lights: TrafficLight[]): WatchedPicture => ({
  lights,
  rawCount: lights.length,
  trackCount: 0,
  smallTargets: { checked: 1, kept: lights.length, rejected: 0 },
  width: 1080,
  height: 1920,
  mode: "two-square",
  debugLines: [],
  spent: { infer: 1, confirm: 1, smooth: 1 },
});

/** A pipeline whose finder answers when the test says so. */
function startPipeline({ isGateOn = false } = {}) {
  const user = startOutputs();
  const looks: Look[] = [];
  const events: PipelineEvent[] = [];
  let motionUsers = 0;
  let borrowed = 0;
  /** Chooses each frame that it accepts. */
  const createSelector = ({ frameFilter }: FrameSelection<Notice>) => ({
    offerFrame: (frame: Notice, extra: number) => {
      if (!frameFilter(frame)) return undefined;
      borrowed++;
      return { frame, extra };
    },
    reset: () => {},
  });
  const pipeline = new TrafficLightPipeline<Notice>(
    {
      ...user.outputs,
      frames: {
        createSelector,
        colorScore: ({ score }) => score,
        giveBack: () => {
          borrowed--;
        },
      },
      finder: {
        watch: (_, frame, __, early) => {
          const look = { frame, early, ...Promise.withResolvers<WatchedPicture>() };
          looks.push(look);
          return look.promise;
        },
      },
      followMotion: () => {
        motionUsers++;
        return () => {
          motionUsers--;
        };
      },
    },
    { strategy: "twoSquare", contentGate: { isOn: isGateOn, threshold: 0.03 } },
  );
  pipeline.results.add((event) => events.push(event));
  const offer = async (name: string, score = 1) => {
    pipeline.onCameraFrame({ name, score });
    await vi.advanceTimersByTimeAsync(0);
  };
  const answer = async (...lights: TrafficLight[]) => {
    looks.at(-1)!.resolve(seen(...lights));
    await vi.advanceTimersByTimeAsync(0);
  };
  return { user, looks, events, pipeline, offer, answer, taken: () => ({ motionUsers, borrowed }) };
}

test("while a picture is looked at only the newest one waits", async () => {
  const { pipeline, looks, events, offer, answer, user } = startPipeline();
  await offer("too early");
  pipeline.start();
  pipeline.start();
  for (const name of ["a", "b", "c"]) await offer(name);
  await answer(lamp(1, 40));
  expect(user.now.word).toBe("绿灯");
  expect(looks.map(({ frame }) => frame.name)).toEqual(["a", "c"]);
  expect(events).toMatchObject([{ type: "frame", signal: 1, width: 1080, mode: "two-square" }]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(events.at(-1)).toEqual({ type: "trustExpired" });
});

test("red may be told before the whole picture was seen, green waits", async () => {
  const { pipeline, looks, offer, answer, user } = startPipeline();
  pipeline.start();
  await offer("a");
  looks[0]!.early([lamp(1, 40), lamp(0, 20)]);
  expect(user.told).toEqual([]);
  looks[0]!.early([lamp(1, 20), lamp(0, 40)]);
  expect(user.told).toEqual(["红灯"]);
  await answer(lamp(0, 40), lamp(1, 20));
  await offer("b");
  looks[1]!.early([lamp(0, 40)]);
  expect(user.told).toEqual(["红灯", "红灯近 绿灯远"]);
});

test("the end is silent at once, and the picture that is still being looked at tells nothing", async () => {
  const { pipeline, looks, events, offer, answer, user, taken } = startPipeline();
  pipeline.start();
  await offer("a");
  await answer(lamp(1, 40));
  await offer("b");
  await offer("c");
  pipeline.dispose();
  expect([user.now, taken(), vi.getTimerCount()]).toEqual([
    { word: undefined, sounds: [] },
    { motionUsers: 0, borrowed: 1 },
    0,
  ]);
  looks[1]!.early([lamp(0, 40)]);
  await answer(lamp(0, 40));
  pipeline.start();
  await offer("d");
  expect([events.length, looks.length, taken(), user.told]).toEqual([1, 2, { motionUsers: 0, borrowed: 0 }, ["绿灯"]]);
});

test.each<[string, (look: Look) => void]>([
  ["fails", ({ reject }) => reject(new Error("broken"))],
  ["is too slow", ({ resolve }) => void setTimeout(() => resolve(seen(lamp(1, 40))), 1700)],
  ["never answers", () => {}],
])("a finder that %s is told after five seconds, and not taken for an empty street", async (_, react) => {
  const { pipeline, looks, events, offer, user, taken } = startPipeline();
  pipeline.start();
  for (let time = 0; time < 6000; time += 100) {
    const before = looks.length;
    await offer(`${time}`);
    for (const look of looks.slice(before)) react(look);
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(events.filter(({ type }) => type !== "frame")).toEqual([{ type: "stalled" }]);
  expect([user.told, taken().motionUsers]).toEqual([[], 0]);
});

test("frames without a lamp's colour are left out, but for one every half second", async () => {
  const { pipeline, looks, offer, answer } = startPipeline({ isGateOn: true });
  pipeline.start();
  const chosen: number[] = [];
  for (let time = 0; time < 1000; time += 40) {
    await offer(`${time}`, 0.02);
    if (looks.length > chosen.length) {
      chosen.push(time);
      await answer();
    }
    await vi.advanceTimersByTimeAsync(40);
  }
  expect(chosen).toEqual([240, 480, 720, 960]);
  await offer("coloured", 0.03);
  expect(looks.at(-1)!.frame.name).toBe("coloured");
});
