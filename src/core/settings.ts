/**
 * What differs from one installation to the next. Each can be set when the app is built, through an environment variable
 * "VITE_" + its name in capitals; the defaults fit the local cloud service. Whatever stands here can be read by anyone who
 * opens the app, so no secret belongs into the repository or into a build for the public.
 */
const environment = (import.meta.env ?? {}) as Readonly<Record<string, string | undefined>>;

const origin = typeof location === "undefined" ? "http://localhost:5173" : location.origin;
export const builtWebUrl = environment["VITE_WEB_BASE_URL"] ?? origin;

/** Another service than the build's. */
let chosenAddress: string | undefined;

/** Only for `ServiceAddress`, which keeps it. */
export const setServiceAddress = (address: string | undefined) => void (chosenAddress = address);

export const settings = {
  /** The cloud service's base endpoint; ends with "api/". It may change while the app runs: whoever keeps it asks the old one. */
  get apiBaseUrl() {
    return chosenAddress ? `${chosenAddress}/api/` : (environment["VITE_API_BASE_URL"] ?? `${origin}/api/`);
  },
  /** Where the maker's own pages lie: agreements, about, help. It may change, too. */
  get webBaseUrl() {
    return chosenAddress ?? builtWebUrl;
  },
  /** The maker's customer service in WeChat. */
  get customerServiceUrl() {
    return environment["VITE_CUSTOMER_SERVICE_URL"] ?? `${settings.webBaseUrl}/kestrova/kfid/local`;
  },
  /** Built without an address, for the service on a developer's desk: the user may name another one. */
  isForDesk: environment["VITE_IS_FOR_DESK"] === "yes",
  wechatAppId: environment["VITE_WECHAT_APP_ID"] ?? `wx${"0".repeat(16)}`,
  wecomCorporationId: environment["VITE_WECOM_CORPORATION_ID"] ?? `ww${"0".repeat(16)}`,
  mapSdkApiKey: environment["VITE_MAP_SDK_API_KEY"] ?? "0".repeat(32),
  loginSdkSecret: environment["VITE_LOGIN_SDK_SECRET"] ?? "local".repeat(60),
  monitorAppId: environment["VITE_MONITOR_APP_ID"] ?? "local",
  monitorAppKey: environment["VITE_MONITOR_APP_KEY"] ?? "local",
  nativeMonitorAppId: environment["VITE_NATIVE_MONITOR_APP_ID"] ?? "local",
  nativeMonitorAppKey: environment["VITE_NATIVE_MONITOR_APP_KEY"] ?? "local",
} as const;
