import { useState } from "react";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { createTestPhone } from "../../../platform/simulated/test-phone.ts";
import { showPages } from "../../../ui/pages/test-pages.tsx";
import { useLateCameraNotice } from "./use-late-camera-notice.ts";

function Home() {
  const [isReady, setReady] = useState(false);
  useLateCameraNotice(true, isReady);
  return <button onClick={() => setReady(!isReady)}>相机</button>;
}

test("whoever is told to wait for the camera hears when it has come, and nobody else", async () => {
  const phone = await createTestPhone();
  phone.setPermission("camera", "granted");
  const announced: string[] = [];
  await showPages({ "/home": Home }, { phone, announcer: { announce: (text) => void announced.push(text) } });
  const change = () => page.getByRole("button", { name: "相机" }).click();
  const late = "相机还没有启动，正在继续尝试，请稍等";
  await change();
  await change();
  await expect.poll(() => announced).toEqual([late]);
  await change();
  await expect.poll(() => announced).toEqual([late, "相机已启动"]);
});
