import { useState } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { pageRoute } from "../../core/page-route.ts";
import { setTranslations } from "../../core/language/translations.ts";
import type { Permissions } from "../../platform/permissions.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { LiveAnnouncer } from "../live-announcer.ts";
import { UiServicesProvider } from "../pages/page-context.ts";
import { PageStackView } from "../pages/page-stack-view.tsx";
import { PageStack } from "../pages/page-stack.ts";
import { RouteEventManager } from "../pages/route-event-manager.ts";
import { TabShownProvider } from "../tabs/tab-shown.ts";
import { CameraPermissionGate } from "./camera-permission-gate.tsx";

const questionRoute = pageRoute("/question");

let root: Root | undefined;
afterEach(() => {
  root?.unmount();
  document.body.replaceChildren();
});

function Home() {
  const [isTabShown, setTabShown] = useState(true);
  return (
    <TabShownProvider value={isTabShown}>
      <h1 tabIndex={-1}>识别</h1>
      <CameraPermissionGate action="拍摄" />
      <button onClick={() => setTabShown(!isTabShown)}>换标签</button>
    </TabShownProvider>
  );
}

test("whoever comes back to a camera that is not allowed hears it, and finds the way to the settings", async () => {
  setTranslations({ A00211: "需要开启{permission}，才能{action}" });
  const phone = await createTestPhone();
  const routeEvents = new RouteEventManager();
  const pages = new PageStack("/home", [routeEvents]);
  let slowness = 0;
  const permissions = Object.assign(Object.create(phone.platform.permissions) as Permissions, {
    status: async (name: "camera") => {
      await new Promise((resolve) => setTimeout(resolve, slowness));
      return phone.platform.permissions.status(name);
    },
  });
  const platform = { ...phone.platform, permissions };
  const ui = { pages, routeEvents, announcer: new LiveAnnouncer(), platform };
  root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(
    <UiServicesProvider value={ui}>
      <PageStackView table={{ "/home": Home, [questionRoute.name]: () => <h1>权限</h1> }} />
    </UiServicesProvider>,
  );
  const announced = () => [...page.getByRole("log").element().children].map(({ textContent }) => textContent);
  const settings = page.getByRole("button", { name: "去设置" });
  const changeTab = () => page.getByRole("button", { name: "换标签" }).click();
  const sentence = "需要开启相关权限，才能拍摄";

  phone.setPermission("camera", "denied");
  void pages.open(questionRoute);
  await expect.element(page.getByRole("heading", { name: "权限" })).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(announced()).toEqual([]);
  pages.back();
  await expect.element(page.getByRole("heading", { name: "识别" })).toHaveFocus();
  await expect.poll(announced).toEqual([sentence]);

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
  await expect.poll(announced).toEqual([sentence, sentence]);
});
