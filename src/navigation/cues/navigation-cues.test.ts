import { expect, test } from "vitest";
import { createTestSpeech } from "../../speech/output/test-speech.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { NavigationTtsHelper } from "./navigation-tts-helper.ts";
import { NavigationVibrationHelper } from "./navigation-vibration-helper.ts";

test("each message has its words, and its owner hears how it ended", async () => {
  const { phone, manager } = await createTestSpeech();
  phone.speechSpeed = 50;
  const voice = new NavigationTtsHelper(manager.createSynthesizer());
  const said = async (speak: (onEnded: (interrupted: boolean) => void) => Promise<void>) => {
    const interrupted = await new Promise<boolean>((resolve) => void speak(resolve));
    return interrupted ? undefined : phone.spoken.at(-1)!.text;
  };
  expect([
    await said((onEnded) => voice.speakInstructionText("直行", onEnded)),
    await said((onEnded) => voice.speakArrivedNearby("万象天地", onEnded)),
    await said((onEnded) => voice.speakArrivingIn100m("万象天地", onEnded)),
    await said((onEnded) => voice.speakArrivingIn300m("万象天地", onEnded)),
    await said((onEnded) => voice.speakFavoriteNearby("家", onEnded)),
    await said((onEnded) => voice.speakPoiAlongWay("招商银行", "右", onEnded)),
    await said((onEnded) => voice.speakPoiAlongWay("招商银行", "", onEnded)),
    await said((onEnded) => voice.announceCompassHeading(44.5, true, onEnded)),
    await said((onEnded) => voice.announceCompassHeading(350, false, onEnded)),
    await said((onEnded) => voice.speakHeadingCorrect(onEnded)),
    await said((onEnded) => voice.speakDestinationArrived("深圳湾公园", onEnded)),
    await said((onEnded) => voice.announceCurrentLocation("深大", 0, onEnded)),
    await said((onEnded) => voice.announceCurrentLocation("深大", 12.4, onEnded)),
    await said((onEnded) => voice.speakNavigationText("", "nav_turn", "high", onEnded)),
  ]).toEqual([
    "直行",
    "您已到达万象天地",
    "还有100米到达万象天地",
    "还有300米到达万象天地",
    "你在收藏地点家附近",
    "招商银行，右",
    "旁边有招商银行",
    "东北45度",
    "北",
    "方向正确",
    "您已到达目的地，深圳湾公园",
    "当前位于深大附近",
    "当前位于深大附近，定位误差12米",
    undefined,
  ]);

  const before = phone.spoken.length;
  voice.releaseNavigationTts();
  expect(await said((onEnded) => voice.speakHeadingCorrect(onEnded))).toBeUndefined();
  expect(await said((onEnded) => voice.speakInstructionText("直行", onEnded))).toBeUndefined();
  expect(phone.spoken).toHaveLength(before);
});

test("vibrations follow the user's wish and end with their owner", async () => {
  const { phone, channels } = await createTestSpeech();
  const hand = new NavigationVibrationHelper(new VibrateService(channels));
  await hand.arrivalVibrate();
  await hand.errorVibrate();
  hand.enabled = false;
  await hand.offRouteVibrate();
  hand.enabled = true;
  const knocking = hand.successVibrate();
  await expect.poll(() => phone.vibrations).toHaveLength(4);
  hand.releaseNavigationVibration();
  await knocking;
  await hand.strongVibrateOneSecond();
  expect(phone.vibrations).toEqual([
    { kind: "continuous", duration: 3000 },
    { kind: "heavy" },
    { kind: "light" },
    { kind: "heavy" },
  ]);
});
