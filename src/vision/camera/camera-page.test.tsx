import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { pageRoute } from "../../core/page-route.ts";
import { setTranslations } from "../../core/translations.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { UiServicesProvider } from "../../ui/pages/page-context.ts";
import { PageStackView } from "../../ui/pages/page-stack-view.tsx";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { RouteEventManager } from "../../ui/pages/route-event-manager.ts";
import { CameraPage } from "./camera-page.tsx";
import { CameraService } from "./camera-service.ts";

let root: Root | undefined;
afterEach(() => {
  root?.unmount();
  document.body.replaceChildren();
});

async function showCameraPage(permission: "granted" | "permanentlyDenied" = "granted") {
  setTranslations({
    A00024: "后置摄像头",
    A00025: "前置摄像头",
    A00035: "闪光灯已打开",
    A00211: "需要开启{permission}，才能{action}",
  });
  const phone = await createTestPhone();
  phone.setPermission("camera", permission);
  const camera = new CameraService(phone.platform);
  const routeEvents = new RouteEventManager();
  const pages = new PageStack("/main", [routeEvents]);
  const announced: string[] = [];
  const announcer = { announce: (text: string) => announced.push(text) };
  const table = { "/main": () => <CameraPage camera={camera} isVisible />, "/other": () => <h1>别的页面</h1> };
  root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(
    <UiServicesProvider value={{ pages, routeEvents, announcer, platform: phone.platform }}>
      <PageStackView table={table} />
    </UiServicesProvider>,
  );
  return { camera, pages, announced };
}

const liveTrack = () => (document.querySelector("video")?.srcObject as MediaStream | undefined)?.getVideoTracks()[0];

test("the page offers what the camera can do, and says what it did", async () => {
  const { camera, announced } = await showCameraPage();
  await page.getByRole("button", { name: "3倍" }).click();
  await expect.poll(() => camera.currentPreset).toBe("x3");
  await page.getByRole("button", { name: "闪光灯" }).click();
  await expect.poll(() => announced).toEqual(["闪光灯已打开"]);
  await page.getByRole("button", { name: "后置摄像头" }).click();
  await expect.element(page.getByRole("button", { name: "前置摄像头" })).toBeVisible();
  await expect.element(page.getByRole("button", { name: "闪光灯" })).not.toBeInTheDocument();
  await page.getByRole("button", { name: "拍照" }).click();
  await expect.element(page.getByRole("img", { name: "刚拍的照片" })).toBeVisible();
  expect(announced).toEqual(["闪光灯已打开", "前置摄像头", "已拍照"]);
});

test("another page over this one puts the camera's light out until it has gone", async () => {
  const { pages } = await showCameraPage();
  await expect.poll(() => liveTrack()?.readyState, { timeout: 5000 }).toBe("live");
  const track = liveTrack()!;
  void pages.open(pageRoute("/other"));
  await expect.poll(() => track.readyState).toBe("ended");
  pages.back();
  await expect.poll(() => liveTrack()?.readyState, { timeout: 5000 }).toBe("live");
});

test("without the permission the page says what it needs", async () => {
  const { camera } = await showCameraPage("permanentlyDenied");
  await expect.element(page.getByText("需要开启相机，才能拍摄")).toBeVisible();
  expect(camera.isInitialized).toBe(false);
});
