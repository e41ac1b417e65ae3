import { ATAuthProvider } from "../account/login/one-click/at-auth-provider.ts";
import { SmsAuthProvider } from "../account/login/sms/sms-auth-provider.ts";
import { AuthServiceV2 } from "../account/login/auth-service-v2.ts";
import { TokenStorageService } from "../account/login/token-storage-service.ts";
import { ServiceProbe } from "../account/way-in/service-probe.ts";
import { createCloudStages } from "../core/cloud/cloud-stages.ts";
import { httpClientKey } from "../core/cloud/http-client.ts";
import { KyHttpClient } from "../core/cloud/ky-http-client.ts";
import { DeviceService } from "../core/device/device-service.ts";
import { PreferenceStore } from "../core/preference-store.ts";
import type { ServiceRegistry } from "../core/service-registry.ts";
import { settings } from "../core/settings.ts";
import { hasNetworkConnection } from "../platform/connectivity.ts";
import type { Platform } from "../platform/platform.ts";
import { PageStack } from "../ui/pages/page-stack.ts";

/** The way to the cloud service, and what the login is made of. Each needs the other: the client asks for the login late. */
export function registerCloudAndLogin(registry: ServiceRegistry, platform: Platform) {
  const get = registry.resolve.bind(registry) as ServiceRegistry["resolve"];
  const baseUrl = settings.apiBaseUrl;
  registry.registerLazySingleton(ServiceProbe, () => new ServiceProbe(platform.fetch, baseUrl));
  registry.registerLazySingleton(TokenStorageService, () => {
    return new TokenStorageService(platform.secureStore, get(PreferenceStore));
  });
  registry.registerLazySingleton(httpClientKey, () => {
    const login = {
      getAccessToken: () => get(TokenStorageService).getAccessToken(),
      handleTokenExpired: (token: string) => get(AuthServiceV2).handleTokenExpired(token),
    };
    return new KyHttpClient({
      baseUrl,
      fetch: platform.fetch,
      isOnline: async () => hasNetworkConnection(await platform.connectivity.kinds()),
      stages: createCloudStages({
        baseUrl,
        login,
        preferences: get(PreferenceStore),
        deviceService: get(DeviceService),
      }),
    });
  });
  registry.registerLazySingleton(ATAuthProvider, () => {
    const { channels } = platform;
    const secret = settings.loginSdkSecret;
    return new ATAuthProvider(channels, get(httpClientKey), get(DeviceService), get(PreferenceStore), secret);
  });
  registry.registerLazySingleton(SmsAuthProvider, () => new SmsAuthProvider(get(httpClientKey), get(PageStack)));
}
