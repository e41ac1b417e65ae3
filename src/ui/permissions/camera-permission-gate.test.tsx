import { useEffect, useRef, useState } from "react";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { pageRoute } from "../../core/page-route.ts";
import { setTranslations } from "../../core/language/translations.ts";
import { pause } from "../../platform/waiting/pause.ts";
import { showPages } from "../pages/test-pages.tsx";
import { ShownPart } from "../../core/shown.ts";
import { ShownProvider, useShown } from "../behaviours/use-shown.ts";
import type { Permissions } from "../../platform/phone/permissions.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { CameraPermissionGate } from "./camera-permission-gate.tsx";
import { permissionRequestRoute } from "./permission-request-route.ts";

const questionRoute = pageRoute("/question");

function Home() {
  const page = useShown();
  const [tab] = useState(() => new ShownPart(page));
  useEffect(() => tab.set(true), [tab]);
  const isTabShown = useRef(true);
  return (
    <ShownProvider value={tab}>
      <h1 tabIndex={-1}>识别</h1>
      <CameraPermissionGate action="拍摄" />
      <button onClick={() => tab.set((isTabShown.current = !isTabShown.current))}>换标签</button>
    </ShownProvider>
  );
}

test("whoever comes back to a camera that is not allowed hears it, and finds the way to the settings", async () => {
  setTranslations({ A00211: "需要开启{permission}，才能{action}" });
  const phone = await createTestPhone();
  let slowness = 0;
  const permissions = Object.assign(Object.create(phone.platform.permissions) as Permissions, {
    status: async (name: "camera") => {
      await pause(slowness);
      return phone.platform.permissions.status(name);
    },
  });
  const table = { "/home": Home, [questionRoute.name]: () => <h1>权限</h1> };
  const announced: string[] = [];
  const announcer = { announce: (text: string) => void announced.push(text) };
  const { pages } = await showPages(table, { phone, announcer, platform: { ...phone.platform, permissions } });
  const settings = page.getByRole("button", { name: "去设置" });
  const changeTab = () => page.getByRole("button", { name: "换标签" }).click();
  const sentence = "需要开启相机权限，才能拍摄";

  phone.setPermission("camera", "denied");
  void pages.open(questionRoute);
  await expect.element(page.getByRole("heading", { name: "权限" })).toBeVisible();
  await pause(1000);
  expect(announced).toEqual([]);
  pages.back();
  await expect.element(page.getByRole("heading", { name: "识别" })).toHaveFocus();
  await expect.poll(() => announced).toEqual([sentence]);

  await changeTab();
  phone.setPermission("camera", "granted");
  slowness = 1000;
  await changeTab();
  expect(settings.elements()).toEqual([]);
  await expect.element(page.getByRole("progressbar", { name: "相机正在启动" })).toBeVisible();
  await changeTab();
  phone.setPermission("camera", "permanentlyDenied");
  await changeTab();
  await expect.element(settings).toBeVisible();
  await expect.poll(() => announced).toEqual([sentence, sentence]);
});

test("in a browser, which opens no settings, whoever waved its question away is asked again", async () => {
  const phone = await createTestPhone();
  const permissions = Object.assign(Object.create(phone.platform.permissions) as Permissions, {
    openSettings: async () => false,
  });
  const announced: string[] = [];
  const announcer = { announce: (text: string) => void announced.push(text) };
  const table = { "/home": Home, [permissionRequestRoute.name]: () => <h1>权限</h1> };
  const { pages } = await showPages(table, { phone, announcer, platform: { ...phone.platform, permissions } });
  const settings = page.getByRole("button", { name: "去设置" });

  await settings.click();
  await expect.element(page.getByRole("heading", { name: "权限" })).toBeVisible();
  expect(pages.top.args).toEqual({ permissions: ["camera"] });
  pages.back();
  phone.setPermission("camera", "permanentlyDenied");
  await settings.click();
  await expect.poll(() => announced).toContain("打不开系统设置，请您自己到设置里允许");
});
