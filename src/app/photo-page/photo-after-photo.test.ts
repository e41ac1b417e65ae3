import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { until } from "../test-app.ts";
import { openPhotoPage, type PhotoPage } from "./test-photo-page.ts";

let page: PhotoPage;
beforeAll(async () => {
  page = await openPhotoPage();
});
beforeEach(() => page.getReady());
afterAll(() => page.close());

test("back ends the wait for an answer, and what was told of the last photo stays", async () => {
  const { bloc, tap, addFault, reached, isOver, locks, announced, phone } = page;
  tap();
  await reached("ImageRecognitionDescribing");
  await isOver();
  const { answer } = bloc.state;
  expect(answer).not.toBe("");
  await addFault({ silenceBefore: 3000 });
  tap();
  await reached("ImageRecognitionDescribing");
  bloc.add({ type: "WaitCancelled" });
  expect(bloc.state).toMatchObject({ type: "ImageRecognitionIdle", answer });
  expect(locks.size).toBe(0);
  expect(announced.splice(0)).toEqual(["已取消"]);
  phone.setOnline(false);
  tap();
  await reached("ImageRecognitionError");
  await isOver();
  expect(bloc.state.answer).toBe(answer);
});

test("whoever takes the next photo hears nothing more of the one before", async () => {
  const { phone, tap, reached, isOver, addFault } = page;
  phone.speechSpeed = 0.5;
  await addFault({ pieces: ["一扇蓝色的门，", "关着。"] });
  tap();
  const first = () => phone.spoken.find(({ text }) => text !== "请稍等");
  await until(() => first() !== undefined);
  tap();
  await reached("ImageRecognitionCapturing");
  // Before the shutter's sound.
  await until(() => first()!.state === "stopped" || phone.sounds.length > 1);
  expect(first()!.state).toBe("stopped");
  phone.speechSpeed = 20;
  await reached("ImageRecognitionDescribing");
  await isOver();
});

test("a photo can be asked about, and sliding away takes a question back", async () => {
  const { phone, bloc, tap, hold, letGo, isOver, reached, announced, spoken } = page;
  tap();
  await reached("ImageRecognitionDescribing");
  await isOver();
  expect(bloc.state.canFollowUp).toBe(true);

  const before = bloc.state;
  await hold("more");
  bloc.add({ type: "RecordingPointerMoved", x: 30, y: 40.1 });
  letGo();
  expect(bloc.state).toEqual(before);
  expect(announced).toEqual(["取消发送"]);

  await until(() => !phone.isMicrophoneOn);
  await hold("more");
  letGo();
  await until(() => /文字|写着/.test(bloc.state.description));
  await isOver();
  expect(spoken().join("")).toMatch(/文字|写着/);
  expect(phone.sounds.filter(({ asset }) => asset.includes("shot"))).toHaveLength(1);
});
