import { expect } from "vitest";
import { featureUsageKey } from "../../core/feature-usage.ts";
import { Assistant } from "../../agents/assistant.ts";
import { LookoutAgent } from "../../vision/lookout/lookout-agent.ts";
import { SoundPlayer } from "../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { CameraService } from "../../vision/camera/camera-service.ts";
import { ImageRecognitionBloc } from "../../vision/recognition/image/image-recognition-bloc.ts";
import type { AskingPhase, RecordingIntent } from "../../vision/asking/asking-state.ts";
import { startTestApp, until } from "../test-app.ts";
import { openTestTab } from "../test-tab.ts";

/** The photo page without its screen, in an app that holds everything else. */
async function openPage() {
  const app = await startTestApp();
  const { phone, get } = app;
  phone.setPermission("camera", "granted");
  phone.setMicrophoneSound("speech");
  const camera = get(CameraService);
  const { shown, locks, announced, pages, surroundings } = openTestTab(app);
  const bloc = new ImageRecognitionBloc(
    {
      camera,
      lookout: get(LookoutAgent),
      assistant: get(Assistant),
      sounds: get(SoundPlayer),
      vibration: get(VibrateService),
      usage: get(featureUsageKey),
    },
    surroundings,
  );
  bloc.open();
  return {
    ...app,
    camera,
    bloc,
    shown,
    locks,
    pages,
    announced,
    reached: (type: AskingPhase["type"]) => until(() => bloc.state.type === type),
    /** The photo has been sent, and its answer is awaited or read. */
    sent: () => until(() => bloc.state.type === "Interpreting" || bloc.state.type === "AiSpeaking"),
    addFault: (stream: object) => app.addFault("v1/image", { stream }),
    tap: () => bloc.add({ type: "Tapped" }),
    hold: (intent: RecordingIntent) => app.speakInto(() => bloc.add({ type: "LongPressStarted", intent })),
    letGo: () => bloc.add({ type: "LongPressEnded", isCancelled: false }),
    /** The user puts away whatever tells of a failure, and can go on. */
    isOver: async () => {
      await until(() => {
        if (pages.top.name !== "/main") pages.back();
        return bloc.state.type === "Idle";
      });
      expect([...locks]).toEqual([]);
    },
  };
}

type Page = Awaited<ReturnType<typeof openPage>>;

/** Whatever the last test has left is put right, failed or not. */
async function getReady({ phone, camera, shown, isOver, limitAnswerGaps }: Page) {
  await isOver();
  phone.setOnline(true);
  limitAnswerGaps(10_000);
  phone.toForeground();
  phone.setPermission("microphone", "granted");
  await phone.setSpeechText("上面写着什么");
  await expect
    .poll(async () => {
      await (camera.isPaused ? camera.resumeCamera() : camera.initializeCamera()).catch(() => {});
      return camera.isCameraReady;
    })
    .toBe(true);
  shown.set(true);
  phone.spoken.length = phone.sounds.length = 0;
}

/** The page for the tests of a file. */
export async function openPhotoPage() {
  const page = await openPage();
  return {
    ...page,
    getReady: () => getReady(page),
    close: () => {
      page.bloc.close();
      page.camera.dispose();
    },
  };
}
export type PhotoPage = Awaited<ReturnType<typeof openPhotoPage>>;
