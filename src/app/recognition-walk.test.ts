import { beforeAll, expect, test, vi } from "vitest";
import { ConfigManager } from "../core/configuration/config-manager.ts";
import { PageStack } from "../ui/pages/page-stack.ts";
import { CameraService } from "../vision/camera/camera-service.ts";
import { showTestApp } from "./show-test-app.ts";

let app: Awaited<ReturnType<typeof showTestApp>>;
beforeAll(async () => {
  app = await showTestApp();
  const { phone, get } = app;
  for (const permission of ["camera", "microphone"] as const) phone.setPermission(permission, "granted");
  await get(ConfigManager).updateConfigDomain("shortcut", {
    globalShakeAction: "openCardScanner",
    recognitionVolumeUpAction: "nextRecognitionType",
    recognitionVolumeDownAction: "previousRecognitionType",
  });
});

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
const picture = "双击识别画面，双击并按住提问";

/** What the user could find now, by the beginning of its name. */
const find = <Kind extends HTMLElement = HTMLElement>(name: string, kind = "button") =>
  [...document.querySelectorAll<Kind>(kind)].find(
    (one) => !one.closest("[inert]") && (one.ariaLabel ?? one.textContent).startsWith(name),
  );
/** As a screen reader presses. */
const press = (name: string) => () => find(name)?.click();
const isAtWork = () => Boolean(find("停止识别") ?? find("正在探索"));

/** What the open camera does; nothing once its light has gone out. */
function cameraNow() {
  const { controller, isCameraReady } = app.get(CameraService);
  if (!controller && !isCameraReady) return undefined;
  const films = [...document.querySelectorAll("video")].filter(({ srcObject }) => srcObject);
  const [track] = (films[0]?.srcObject as MediaStream | undefined)?.getVideoTracks() ?? [];
  const { torch = false, iso } = (track?.getSettings() ?? {}) as { torch?: boolean; iso?: number };
  return { films: films.length, isHidden: films.some((film) => film.closest("[inert]")), torch, isDark: iso !== 100 };
}

function framesTaken() {
  const line = app.phone.log.findLast((one) => /监听者数量: /.test(one));
  return Number(line?.replace(/.*: /, "") ?? 0);
}

/** The same numbers each time. */
function numbersFrom(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * below);
  };
}

test("after any walk through the tab, only what is shown is at work, and a tap has a photo described", async () => {
  const { phone, get } = app;
  const pages = get(PageStack);
  const next = numbersFrom(24);
  const swipe = (step: 1 | -1) => () => {
    const modes = find<HTMLInputElement>("识别模式", "input");
    modes?.stepUp(step);
    modes?.dispatchEvent(new Event("input", { bubbles: true }));
  };
  const link = (name: string) => () => phone.openLink(`kestrova://${name}`);
  const ways = {
    up: () => phone.pressVolumeKey("up"),
    down: () => phone.pressVolumeKey("down"),
    swipeUp: swipe(1),
    swipeDown: swipe(-1),
    text: link("text"),
    document: link("document"),
    card: link("scan-card"),
    explore: link("auto-explore"),
    photo: link("lookout"),
    crossing: () => phone.openQuickAction("traffic_light_detection"),
    chat: press("对话，"),
    settings: press("设置，"),
    navigation: press("导航，"),
    recognition: press("识别，"),
    back: press("识别，"),
    help: press("帮助"),
    torch: press("闪光灯"),
    lens: press("后置摄像头"),
    night: press("夜晚"),
    begin: press("开始识别"),
    tap: press(picture),
    stop: () => (press("停止识别")(), press("正在探索")()),
    glance: () => {
      phone.toBackground();
      setTimeout(phone.toForeground, next(900));
    },
    unplug: () => phone.unplugCamera(next(600)),
  };
  const names = Object.keys(ways) as (keyof typeof ways)[];
  const leaveNotice = () => pages.top.name !== "/main" && phone.pressBack();

  for (let round = 0; round < 8; round++) {
    const walked: string[] = [];
    for (let step = 0; step < 15; step++) {
      const name = names[next(names.length)]!;
      walked.push(name);
      ways[name]();
      await wait(next(3) === 0 ? next(500) : next(60));
      if (next(3) === 0) leaveNotice();
    }
    const where = `round ${round}: ${walked.join(" ")}`;
    // It rests: first on whatever is shown, at work or not …
    await vi.waitFor(() => {
      const camera = cameraNow();
      const hasCamera = Boolean(find("闪光灯") ?? find("夜晚"));
      const state = { ...camera, frames: framesTaken() };
      expect(state, where).toEqual({
        ...(hasCamera && { films: 1, isHidden: false, torch: Boolean(find("闪光灯已打开")), isDark: expect.anything() }),
        frames: isAtWork() ? 1 : 0,
      });
      if (!find("夜晚")) expect(camera?.isDark ?? false, where).toBe(false);
    }, 20_000);
    // … then with nothing to do.
    const noticed = () => phone.noticed.filter(({ kind }) => kind !== "screenReader").length;
    let before = -1;
    await vi.waitUntil(
      async () => {
        ways.stop();
        before = noticed();
        await wait(1000);
        return noticed() === before && !isAtWork() && framesTaken() === 0;
      },
      { timeout: 20_000 },
    );
  }
  await vi.waitUntil(() => (leaveNotice(), pages.top.name === "/main"));
  phone.spoken.length = 0;
  const stream = { pieces: ["一扇蓝色的门。"] };
  await phone.platform.fetch("/local/faults", { method: "POST", body: JSON.stringify({ path: "v1/image", stream }) });
  phone.openLink("kestrova://lookout");
  await vi.waitUntil(() => find(picture), { timeout: 20_000 });
  press(picture)();
  await expect.poll(() => phone.spoken.map(({ text }) => text)).toContain("一扇蓝色的门。");
});
