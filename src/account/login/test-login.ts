import { AppFileRepository } from "../../conversations/photos/app-file-repository.ts";
import { createCloudStages } from "../../core/cloud/cloud-stages.ts";
import { KyHttpClient } from "../../core/cloud/ky-http-client.ts";
import type { LoginEnd } from "../../core/cloud/service-answer.ts";
import { NetworkService } from "../../core/cloud/network-service.ts";
import { ConfigManager } from "../../core/configuration/config-manager.ts";
import { DeviceService } from "../../core/device/device-service.ts";
import { LoginFlags } from "../../core/user/login-flags.ts";
import { PreferenceStore } from "../../core/storage/preference-store.ts";
import { setPrintHook } from "../../core/print.ts";
import { settings } from "../../core/settings.ts";
import { UserData } from "../../core/user/user-data.ts";
import { setTranslations } from "../../core/language/translations.ts";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { UserDataCleaner } from "../leaving/user-data-cleaner.ts";
import { AuthServiceV2 } from "./auth-service-v2.ts";
import { ATAuthProvider } from "./one-click/at-auth-provider.ts";
import { SmsAuthProvider } from "./sms/sms-auth-provider.ts";
import { TokenStorageService } from "./token-storage-service.ts";

/** The login side of an app that starts on this phone. */
export async function startLogin(phone: SimulatedPhone) {
  const { platform } = phone;
  setPrintHook((line) => phone.log.push(line));
  setTranslations(JSON.parse(await platform.assets.text("assets/translations/zh.json")) as Record<string, unknown>);
  const preferences = new PreferenceStore(() => platform.openPreferences());
  const flags = new LoginFlags(preferences);
  const deviceService = new DeviceService(platform.device, platform.secureStore, preferences);
  const storage = new TokenStorageService(platform.secureStore, preferences);
  const pages = new PageStack("/home");
  const login = {
    getAccessToken: () => storage.getAccessToken(),
    handleTokenExpired: (token: string, end: LoginEnd) => auth.handleTokenExpired(token, end),
  };
  const http = new KyHttpClient({
    fetch: platform.fetch,
    isOnline: async () => true,
    stages: createCloudStages({ flags, deviceService, login }),
  });
  const sms = new SmsAuthProvider(http, pages);
  const secret = settings.loginSdkSecret;
  const oneClick = new ATAuthProvider(platform.channels, http, deviceService, flags, secret, 2000);
  const userData = new UserData();
  const config = new ConfigManager(preferences, () => auth);
  const auth = new AuthServiceV2(storage, deviceService, http, oneClick, sms, userData, () => cleaner);
  const { files } = platform;
  const features = { all: [], open: async () => ({}) };
  const services = { userData, features, files, photos: new AppFileRepository(files, auth), preferences, config };
  const cleaner = new UserDataCleaner({ ...services, authStates: auth });
  await auth.initialize();
  await config.initialize();
  const network = new NetworkService(http, config, platform.connectivity);
  const addFault = (fault: object) => platform.fetch("/local/faults", { method: "POST", body: JSON.stringify(fault) });
  return { auth, http, network, sms, pages, preferences, flags, storage, deviceService, userData, addFault };
}
