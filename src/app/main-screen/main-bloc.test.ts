import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ShakeActionSetting } from "../../core/configuration/shortcut-config.ts";
import type { AppRouteTarget } from "../../core/routes/app-route-target.ts";
import { setTranslations } from "../../core/language/translations.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { runsUntilStopped } from "../../ui/tabs/ask-to-wait.ts";
import { MainBloc } from "./main-bloc.ts";
import { createTestServices } from "./test-services.ts";

/** One step of a story: what happens, and after the arrow what the state then is. */
type Step = `${"tap" | "force" | "lock" | "unlock" | "wait"} ${string} → ${string}` | `done → ${string}`;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function openBloc() {
  const services = await createTestServices(await createTestPhone());
  const announced: string[] = [];
  const bloc = new MainBloc(services, { announce: (text) => void announced.push(text) });
  bloc.open();
  return { services, bloc, announced };
}

const stories: Record<string, { steps: Step[]; arrived?: string[] }> = {
  "a second tap within 300 ms is refused, one on the present tab resets nothing": {
    steps: [
      "tap recognition → Idle recognition",
      "tap chat → Switching chat",
      "done → Idle chat",
      "wait 299 → Idle chat",
      "tap settings → Idle chat",
      "tap chat → Idle chat",
      "wait 1 → Idle chat",
      "tap settings → Switching settings",
    ],
  },
  "a tap while a slow phone still brings another tab leads on": {
    steps: [
      "tap chat → Switching chat",
      "wait 300 → Switching chat",
      "tap navigation → Switching navigation",
      "done → Idle navigation",
    ],
  },
  "a page that must not be left refuses taps, and a forced switch waits for the last lock": {
    steps: [
      "lock photo → Locked recognition photo",
      "lock card → Locked recognition photo,card",
      "tap chat → Locked recognition photo,card",
      "force chat → Locked recognition photo,card",
      "force settings → Locked recognition photo,card",
      "unlock unknown → Locked recognition photo,card",
      "unlock photo → Locked recognition card",
      "wait 7000 → Locked recognition card",
      "unlock card → Switching settings",
      "done → Idle settings",
    ],
    arrived: ["settings"],
  },
  "a lock that a page takes while it comes does not hold the arrival back": {
    steps: [
      "force chat → Switching chat",
      "lock chat → Locked chat chat",
      "done → Locked chat chat",
      "unlock chat → Idle chat",
      "tap settings → Switching settings",
      "done → Idle settings",
    ],
    arrived: ["chat"],
  },
  "a tap forgets the forced switch before it": {
    steps: [
      "force chat → Switching chat",
      "lock chat → Locked chat chat",
      "unlock chat → Idle chat",
      "tap settings → Switching settings",
      "done → Idle settings",
    ],
    arrived: [],
  },
  "a forced switch to where the user is arrives at once, and drops one that waits": {
    steps: [
      "lock photo → Locked recognition photo",
      "force chat → Locked recognition photo",
      "force recognition → Locked recognition photo",
      "unlock photo → Idle recognition",
      "wait 3000 → Idle recognition",
    ],
    arrived: ["recognition"],
  },
  "a forced switch during another follows it": {
    steps: [
      "tap chat → Switching chat",
      "force settings → Switching chat",
      "done → Switching settings",
      "done → Idle settings",
    ],
    arrived: ["settings"],
  },
};

test.each(Object.entries(stories))("%s", async (_, { steps, arrived = [] }) => {
  const { bloc } = await openBloc();
  const done: string[] = [];
  for (const step of steps) {
    const [action, expected] = step.split(" → ") as [string, string];
    const [verb, what] = action.split(" ") as [string, string];
    const tab = what as "chat";
    if (verb === "tap") bloc.add({ type: "TabTapped", tab });
    else if (verb === "force") bloc.add({ type: "ForceTabSwitch", tab, onDone: () => done.push(tab) });
    else if (verb === "lock") bloc.add({ type: "LockTabSwitch", source: what });
    else if (verb === "unlock") bloc.add({ type: "UnlockTabSwitch", source: what });
    else if (verb === "wait") vi.advanceTimersByTime(Number(what));
    else bloc.add({ type: "TabSwitchCompleted" });
    const { state } = bloc;
    const sources = state.type === "TabLockedState" ? ` ${[...state.sources].join(",")}` : "";
    expect(`${state.type.replace(/Tab|State/g, "")} ${state.tab}${sources}`, step).toBe(expected);
  }
  expect(done).toEqual(arrived);
});

test("who tries to leave hears whether to wait or to stop what runs", async () => {
  setTranslations({ A00166: "请稍等" });
  const { bloc, announced } = await openBloc();
  for (const source of ["photo", runsUntilStopped]) {
    bloc.add({ type: "LockTabSwitch", source });
    vi.advanceTimersByTime(2000);
    bloc.add({ type: "TabTapped", tab: "chat" });
  }
  expect(announced).toEqual(["请稍等", "请先停止识别"]);
});

test("a shake does what the user has set, until the main screen goes", async () => {
  const { services, bloc } = await openBloc();
  const targets: AppRouteTarget[] = [];
  services.routes.setDelegate({ navigateTo: (target) => void targets.push(target) });
  const shakeWith = async (globalShakeAction: ShakeActionSetting) => {
    const shortcuts = services.config.getConfigDomain("shortcut");
    await services.config.updateConfigDomain("shortcut", { ...shortcuts, globalShakeAction });
    await services.shortcutManager.dispatch({ trigger: "shake" });
  };
  await shakeWith("none");
  await shakeWith("pauseReading");
  await shakeWith("openPhotoAlbum");
  expect(services.spoken).toEqual(["(silence)"]);
  expect(targets.map(({ segments }) => segments)).toEqual([["chat", "recognizeAlbumPhoto"]]);
  bloc.close();
  expect(services.shortcuts.hasNoHandler("shake")).toBe(true);
});
