import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import type { PhoneOptions } from "../../platform/simulated/phone-options.ts";
import type { SignInState } from "../user/auth-states.ts";
import { AppRouteRegistry } from "./app-route-registry.ts";
import { AppRouteService } from "./app-route-service.ts";
import { appRouteTarget, type AppRouteTarget } from "./app-route-target.ts";

async function setUp(options: Partial<PhoneOptions> = {}) {
  const phone = await createTestPhone(options);
  const registry = new AppRouteRegistry();
  registry.register({ path: "chat", intentAlias: "open_chat", label: "对话" });
  registry.register({
    path: "navigation",
    intentAlias: "open_navigation",
    label: "导航",
    actions: {
      calculate_routes: {
        params: { destination: { required: true }, journey_type: { required: false, check: (type) => type !== "bus" } },
      },
    },
  });
  const auth = {
    currentState: { status: "authenticated" } as SignInState,
    onAuthState: () => () => {},
  };
  const spoken: string[] = [];
  const service = new AppRouteService(registry, phone.platform.channels, auth, {
    speakText: (text) => void spoken.push(text),
    stopAllSpeech: async () => {},
  });
  const taken: { target: AppRouteTarget; arrive: () => void }[] = [];
  const delegate = {
    navigateTo: (target: AppRouteTarget, arrive: () => void) => void taken.push({ target, arrive }),
  };
  return { phone, registry, auth, service, spoken, taken, delegate };
}

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] }));
afterEach(() => void vi.useRealTimers());

test("links become targets; what is no link of ours leads nowhere", async () => {
  const { phone, service, taken, delegate, spoken } = await setUp();
  await service.init();
  service.setDelegate(delegate);
  phone.openLink("kestrova://navigation?action=calculate_routes&destination=%E4%BA%BA%E6%B0%91%E5%B9%BF%E5%9C%BA");
  phone.openLink("https://chat");
  phone.openLink("kestrova://elsewhere");
  phone.openLink("not a link");
  vi.advanceTimersByTime(800);
  expect(spoken).toEqual(["这个链接打不开"]);
  phone.openQuickAction("open_chat");
  phone.openQuickAction({ intentName: "open_navigation", actionId: "x", params: { a: "b" } });
  service.retryPending();
  expect(taken.map(({ target }) => target)).toEqual([
    appRouteTarget(["navigation"], "calculate_routes", { action: "calculate_routes", destination: "人民广场" }),
    appRouteTarget(["chat"]),
    appRouteTarget(["navigation"], "x", { a: "b" }),
  ]);
});

test.each([
  { name: "an unknown path", target: appRouteTarget(["chat", "x"]), reason: "路径未注册: chat/x" },
  { name: "no action", target: appRouteTarget(["navigation"]), reason: undefined },
  {
    name: "an unknown action",
    target: appRouteTarget(["navigation"], "constructor"),
    reason: "动作未注册: constructor (路径: navigation)",
  },
  {
    name: "a missing parameter",
    target: appRouteTarget(["navigation"], "calculate_routes"),
    reason: "缺少必填参数: destination",
  },
  {
    name: "a wrong parameter",
    target: appRouteTarget(["navigation"], "calculate_routes", { destination: "家", journey_type: "bus" }),
    reason: "参数校验失败: journey_type",
  },
])("validation: $name", async ({ target, reason }) => {
  const { registry, service, delegate, taken } = await setUp();
  expect(registry.validate(target)).toEqual(reason === undefined ? { valid: true } : { valid: false, reason });
  service.setDelegate(delegate);
  service.validateAndDispatch(target);
  expect(taken).toHaveLength(reason === undefined ? 1 : 0);
});

test("what comes before the main screen, the login or its route waits, the newest of each kind", async () => {
  const { phone, registry, auth, service, taken, delegate, spoken } = await setUp({ link: "kestrova://scan-card" });
  await service.init();
  await vi.advanceTimersByTimeAsync(1000);
  expect(spoken).toEqual([]);
  phone.openLink("kestrova://navigation");
  phone.openLink("kestrova://chat");
  vi.advanceTimersByTime(800);
  expect(spoken).toEqual(["进入应用后为您打开"]);
  auth.currentState = { status: "unauthenticated" };
  service.setDelegate(delegate);
  expect(taken).toEqual([]);
  auth.currentState = { status: "authenticated" };
  registry.register({ path: "recognition/cardScanner", intentAlias: "scan_card" });
  service.retryPending();
  service.retryPending();
  service.retryPending();
  expect(taken.map(({ target }) => target.segments)).toEqual([["recognition", "cardScanner"], ["chat"]]);
});

test("the arrival is told when the page is there, 800 ms after the start at the earliest, and only the newest", async () => {
  const { service, spoken, taken, delegate } = await setUp();
  service.setDelegate(delegate);
  service.dispatch(appRouteTarget(["chat"]));
  vi.advanceTimersByTime(5000);
  expect(spoken).toEqual([]);
  taken[0]!.arrive();
  vi.advanceTimersByTime(0);
  expect(spoken).toEqual(["已打开对话"]);

  service.dispatch(appRouteTarget(["chat"]));
  taken[1]!.arrive();
  service.dispatch(appRouteTarget(["navigation"]));
  taken[2]!.arrive();
  vi.advanceTimersByTime(799);
  expect(spoken).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(spoken.slice(1)).toEqual(["已打开导航"]);

  service.dispatch(appRouteTarget(["navigation"], "search_nearby"));
  taken[3]!.arrive();
  vi.advanceTimersByTime(5000);
  expect(spoken).toHaveLength(2);

  service.dispatch(appRouteTarget(["chat"]));
  taken[4]!.arrive();
  service.leaveTarget();
  vi.advanceTimersByTime(5000);
  expect(spoken).toHaveLength(2);
});
