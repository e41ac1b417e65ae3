import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ServiceAddress } from "../../core/cloud/service-address.ts";
import { setPrintHook } from "../../core/print.ts";
import { setServiceAddress, settings } from "../../core/settings.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { showPages } from "../../ui/pages/test-pages.tsx";
import { startLogin } from "../login/test-login.ts";
import { ServiceAddressPage } from "./service-address-page.tsx";
import { serviceAddressRoute } from "./service-address-route.ts";

afterEach(() => {
  setPrintHook(undefined);
  setServiceAddress(undefined);
  Object.assign(settings, { isForDesk: false });
});

const other = "https://other.example";

/** A phone in a build for the desk. The local service answers at another address, too; any further one is silent. */
async function setUp() {
  Object.assign(settings, { isForDesk: true });
  const phone = await createTestPhone({ user: "ming" });
  const { platform } = phone;
  const { fetch } = platform;
  const asked: string[] = [];
  Object.assign(platform, {
    fetch: async (input: RequestInfo, init?: RequestInit) => {
      const request = new Request(input, init);
      const { url, method, headers, signal } = request;
      asked.push(`${url} ${headers.has("Authorization") ? "as a user" : "as nobody"}`);
      if (url.startsWith(location.origin)) return fetch(request);
      if (!url.startsWith(other)) throw new TypeError("Failed to fetch");
      return fetch(url.replace(other, location.origin), { method, headers, signal });
    },
  });
  const { auth, http, pages, preferences } = await startLogin(phone);
  const address = new ServiceAddress(preferences);
  const services = { address, http, auth };
  const table = {
    "/home": () => <h1>主页</h1>,
    [serviceAddressRoute.name]: (props: { args: undefined; close: () => void }) => (
      <ServiceAddressPage {...props} services={services} />
    ),
  };
  const said: string[] = [];
  await showPages(table, { phone, pages, announcer: { announce: (text) => void said.push(text) } });
  void pages.open(serviceAddressRoute);
  // It would take the focus from the field.
  await expect.element(page.getByRole("heading", { name: "服务地址" })).toHaveFocus();
  return { auth, address, asked, pages, preferences, said };
}

const save = () => page.getByRole("button", { name: "保存" });

test("each address that won't do is told in one sentence, and nobody is logged out for it", async () => {
  const { auth, said } = await setUp();
  const cases = {
    " ": "请输入服务地址",
    "http://other.example": "服务地址要以 https 开头",
    "https://": "这不是有效的网址，请检查后再试",
    "https://me:secret@other.example": "这不是有效的网址，请检查后再试",
    [location.origin]: "现在用的就是这个服务地址",
    "silent.example": "这个地址没有服务应答，服务地址没有更改",
  };
  for (const [typed, told] of Object.entries(cases)) {
    await page.getByRole("textbox", { name: "服务地址" }).fill(typed);
    said.length = 0;
    await save().click();
    await expect.element(page.getByText(told)).toBeVisible();
    expect(said.filter((text) => !text.startsWith("正在"))).toEqual([told]);
    await expect.element(save()).toHaveFocus();
  }
  expect([auth.isAuthenticated, settings.webBaseUrl]).toEqual([true, location.origin]);
});

test("another service takes over: the old one hears of the end of its login, the new one nothing", async () => {
  const { auth, address, asked, pages, preferences } = await setUp();
  const lasting = address.bind(
    (_, init) =>
      new Promise((_resolve, reject) => init!.signal!.addEventListener("abort", () => reject(init!.signal!.reason))),
  );
  const underWay = lasting(settings.apiBaseUrl).catch((error: Error) => error.name);
  // As a Chinese keyboard writes it.
  await page.getByRole("textbox", { name: "服务地址" }).fill("Other。example／api／");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => pages.entries.length).toBe(1);
  expect(auth.currentState).toMatchObject({ status: "unauthenticated", farewell: "服务地址已更改，请重新登录" });
  expect(asked.slice(-2)).toEqual([
    `${other}/api/v1/health/check as nobody`,
    `${location.origin}/api/v1/auth/logout as a user`,
  ]);
  expect(await underWay).toBe("AbortError");
  expect([settings.apiBaseUrl, settings.webBaseUrl]).toEqual([`${other}/api/`, other]);

  setServiceAddress(undefined);
  await new ServiceAddress(preferences).load(); // the next start
  expect(settings.webBaseUrl).toBe(other);
});
