import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { apk } from "../../scripts/android/build-package.mjs";
import { runApp } from "../../scripts/android/test-package.mjs";
import { fixesTo } from "./walk.ts";

const show = (program: string, ...args: string[]) =>
  execFileSync(program, args, { encoding: "utf8", maxBuffer: 1 << 28, stdio: ["ignore", "pipe", "ignore"] });
const all = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, found]) => found!);

test("the package is signed, aligned, and asks for what it uses", () => {
  expect(show("apksigner", "verify", "-v", "--min-sdk-version", "26", apk)).toContain(
    "v2 scheme (APK Signature Scheme v2): true",
  );
  show("zipalign", "-c", "-p", "4", apk); // fails when it isn't
  const permissions = all(show("aapt", "dump", "permissions", apk), /name='android\.permission\.(\w+)'/g);
  expect(permissions.toSorted()).toEqual([
    "ACCESS_COARSE_LOCATION",
    "ACCESS_FINE_LOCATION",
    "ACCESS_NETWORK_STATE",
    "ACTIVITY_RECOGNITION",
    "CAMERA",
    "FOREGROUND_SERVICE",
    "FOREGROUND_SERVICE_LOCATION",
    "INTERNET",
    "MODIFY_AUDIO_SETTINGS",
    "POST_NOTIFICATIONS",
    "READ_EXTERNAL_STORAGE",
    "READ_MEDIA_IMAGES",
    "READ_MEDIA_VISUAL_USER_SELECTED",
    "RECORD_AUDIO",
    "VIBRATE",
    "WAKE_LOCK",
    "WRITE_EXTERNAL_STORAGE",
  ]);
});

test("bold text and new colours, in the middle of a walk, leave the window where it is", () => {
  const manifest = show("aapt", "dump", "xmltree", apk, "AndroidManifest.xml");
  const [changes] = all(manifest, /android:configChanges\(0x0101001f\)=\(type 0x11\)(0x\w+)/g);
  expect(Number(changes) & 0x90000000, changes).toBe(0x90000000 | 0);
});

test("no key lies in it, and only the desk is asked without encryption", () => {
  const files = show("aapt", "list", apk).split("\n");
  expect(files.filter((name) => /keystore|\.(jks|p12|pem|key|password|br|map)$/.test(name))).toEqual([]);
  expect(all(show("aapt", "dump", "xmltree", apk, "res/xml/network.xml"), /C: "([^"]+)"/g)).toEqual(["localhost"]);
  const hidden = readFileSync(new URL("../builds/public/xml/network.xml", import.meta.url), "utf8");
  expect(hidden).not.toContain('cleartextTrafficPermitted="true"');
});

test("from the first start to a photo taken by volume key, and journeys in a pocket with each end", async () => {
  const goal = "兰汀银行";
  // In a pocket for longer than the engine leaves a hidden page its life.
  expect(await runApp("AppTest", { goal, fixes: fixesTo(goal, 2), frozenAfter: 10 })).toBe(0);
}, 600_000);
