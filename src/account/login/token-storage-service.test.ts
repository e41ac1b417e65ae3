import { expect, test, vi } from "vitest";
import { DeviceService } from "../../core/device/device-service.ts";
import { PreferenceStore } from "../../core/storage/preference-store.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { StorageFullError } from "../../platform/stores/storage-troubles.ts";
import { TokenStorageService } from "./token-storage-service.ts";

async function start(legacy: Record<string, string | boolean>, secrets: Record<string, string> = {}) {
  const { platform } = await createTestPhone();
  const preferences = new PreferenceStore(() => platform.openPreferences());
  for (const [key, value] of Object.entries(legacy)) await preferences.set(key, value);
  for (const [key, value] of Object.entries(secrets)) await platform.secureStore.write(key, value);
  const storage = new TokenStorageService(platform.secureStore, preferences);
  const device = new DeviceService(platform.device, platform.secureStore, preferences);
  await storage.initialize();
  return { storage, device, preferences, secureStore: platform.secureStore };
}

const session = { access_token: "Bearer old", user_info: '{"user_id":"7"}', session_id: "s" };

test("a login kept in the clear moves into the secure store", async () => {
  const { storage, preferences } = await start({ ...session, current_provider: "sms" });
  expect(await storage.getAccessToken()).toBe("Bearer old");
  expect(await storage.getUserInfo()).toEqual({ user_id: "7" });
  for (const key of [...Object.keys(session), "current_provider"]) expect(await preferences.has(key)).toBe(false);
});

test("a login in the secure store is older than the installation, or newer than what lies in the clear", async () => {
  const reinstalled = await start({}, session);
  expect(await reinstalled.storage.isLoggedIn()).toBe(false);
  const damaged = await start({ privacy_consent_agreed: true }, session);
  expect(await damaged.storage.isLoggedIn()).toBe(true);
  const interrupted = await start(
    { app_initialized_flag: true, access_token: "Bearer older" },
    { access_token: "Bearer new" },
  );
  expect(await interrupted.storage.getAccessToken()).toBe("Bearer new");
  expect(await interrupted.preferences.has("access_token")).toBe(false);
});

test("a login that a full phone has no room for holds until the app ends", async () => {
  const { storage, secureStore, preferences } = await start({ app_initialized_flag: true }, session);
  const full = async () => Promise.reject(new StorageFullError());
  vi.spyOn(secureStore, "write").mockImplementation(full);
  vi.spyOn(preferences, "set").mockImplementation(full);
  await storage.saveAccessToken("Bearer new");
  await storage.saveUserInfo({ user_id: "8" });
  expect([await storage.getAccessToken(), await storage.getUserInfo()]).toEqual(["Bearer new", { user_id: "8" }]);
  await storage.clearStoredSession();
  expect(await storage.isLoggedIn()).toBe(false);
});

test("a login is known only to the service that gave it", async () => {
  const { storage, preferences } = await start({ app_initialized_flag: true }, session);
  expect(await storage.getAccessToken()).toBe("Bearer old");
  await storage.saveAccessToken("Bearer new");
  expect(await storage.getAccessToken()).toBe("Bearer new");
  await preferences.set("login_service", "https://before.example/api/");
  expect(await storage.isLoggedIn()).toBe(false);
});

test("the device keeps its id, whoever asks first", async () => {
  const { device, preferences } = await start({ device_uuid: "old id" });
  expect(await device.getDeviceId()).toBe("old id");
  expect(await preferences.has("device_uuid")).toBe(false);

  const fresh = await start({});
  const [first, second] = await Promise.all([fresh.device.getDeviceId(), fresh.device.getDeviceId()]);
  expect(first).toBe(second);
  await expect.poll(() => fresh.secureStore.read("device_service_device_id")).toBe(first);
});
