import { expect, test, vi } from "vitest";
import type { MethodChannels } from "../../platform/channels.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { pause } from "../../platform/waiting/pause.ts";
import { AccessibilityServiceHelper, type ScreenReaderState } from "./accessibility-service-helper.ts";

const settled = () => pause(0);

test("whoever asks hears the present state first, then each change once", async () => {
  const phone = await createTestPhone();
  const helper = new AccessibilityServiceHelper(phone.platform.channels);
  const first: (string | undefined)[] = [];
  const stop = helper.screenReaderStates(({ source, talkBackEnabled }) => first.push(`${source} ${talkBackEnabled}`));
  await settled();
  phone.setScreenReader(true);
  phone.setScreenReader(true);
  const later = vi.fn<(state: ScreenReaderState) => void>();
  helper.screenReaderStates(later);
  await settled();
  stop();
  phone.setScreenReader(false);
  expect(first).toEqual(["fetchOnSubscribe false", "talkback true"]);
  expect(later.mock.calls.map(([state]) => state.talkBackEnabled)).toEqual([true, false]);
});

test("a change that comes while the first state is being asked for is newer than the answer", async () => {
  const phone = await createTestPhone();
  const channels = phone.platform.channels as MethodChannels;
  let answer = (_isOn: boolean) => {};
  channels.provide("com.kestrova.app/accessibility_service", {
    isTalkBackEnabled: () => new Promise((resolve) => (answer = resolve)),
  });
  const helper = new AccessibilityServiceHelper(channels);
  const heard: boolean[] = [];
  helper.screenReaderStates(({ talkBackEnabled }) => heard.push(talkBackEnabled));
  phone.setScreenReader(true);
  answer(false);
  await settled();
  helper.screenReaderStates(({ talkBackEnabled }) => heard.push(talkBackEnabled));
  await settled();
  expect(heard).toEqual([true, true]);
});
