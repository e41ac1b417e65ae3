import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { wait } from "../test-app.ts";
import { openPhotoPage, type PhotoPage } from "./test-photo-page.ts";

let page: PhotoPage;
beforeAll(async () => {
  page = await openPhotoPage();
});
beforeEach(() => page.getReady());
afterAll(() => page.close());

const stages: Record<string, (page: PhotoPage) => unknown> = {
  "the photo is taken": ({ tap }) => tap(),
  "the first word is waited for": async ({ tap, addFault, reached }) => {
    await addFault({ silenceBefore: 700 });
    tap();
    await reached("Interpreting");
  },
  "the user speaks": ({ hold }) => hold("look"),
  "the question is understood": async ({ hold, letGo, reached }) => {
    await hold("look");
    letGo();
    await reached("Recognizing");
  },
};
const leavings: Record<string, { leave: (page: PhotoPage) => void }> = {
  "the page is hidden": {
    leave: ({ shown }) => shown.set(false),
  },
  "the app goes to the background": {
    leave: ({ phone }) => phone.toBackground(),
  },
};
const waysOut = Object.entries(leavings).flatMap(([how, leaving]) =>
  Object.entries(stages).map(([stage, begin]) => ({ name: `${how} while ${stage}`, begin, ...leaving })),
);

test.each(waysOut)("$name: silence until the user is back", async ({ begin, leave }) => {
  const { bloc, locks, phone, shown } = page;
  await begin(page);
  // A slow phone has asked them to wait by now.
  const before = page.spoken().length;
  const spoken = () => page.spoken().slice(before);
  expect(locks.size).toBe(1);
  leave(page);
  expect(bloc.state).toMatchObject({ type: "Idle", isPageVisible: false });
  expect(locks.size).toBe(0);
  await wait(1000);
  expect(spoken()).toEqual([]);
  expect(phone.isMicrophoneOn).toBe(false);
  phone.toForeground();
  shown.set(true);
  await expect.poll(spoken).not.toEqual([]);
  await wait(300);
  expect(spoken()).toEqual([expect.stringMatching(/^刚才的.*中断了，请/)]);
});
