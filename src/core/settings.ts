/**
 * What differs from one installation to the next. Each can be set when the app is built, through an environment variable
 * "VITE_" + its name in capitals; the defaults fit the local cloud service. Whatever stands here can be read by anyone who
 * opens the app, so no secret belongs into the repository or into a build for the public.
 */
const environment = (import.meta.env ?? {}) as Readonly<Record<string, string | undefined>>;

const origin = typeof location === "undefined" ? "http://localhost:5173" : location.origin;

export const settings = {
  /** The cloud service's base endpoint; ends with "api/". */
  apiBaseUrl: environment["VITE_API_BASE_URL"] ?? `${origin}/api/`,
  /** Where the maker's own pages lie: agreements, about, help. */
  webBaseUrl: environment["VITE_WEB_BASE_URL"] ?? origin,
  /** The maker's customer service in WeChat. */
  wechatAppId: environment["VITE_WECHAT_APP_ID"] ?? `wx${"0".repeat(16)}`,
  wecomCorporationId: environment["VITE_WECOM_CORPORATION_ID"] ?? `ww${"0".repeat(16)}`,
  customerServiceUrl: environment["VITE_CUSTOMER_SERVICE_URL"] ?? `${origin}/kestrova/kfid/local`,
  mapSdkApiKey: environment["VITE_MAP_SDK_API_KEY"] ?? "0".repeat(32),
  loginSdkSecret: environment["VITE_LOGIN_SDK_SECRET"] ?? "local".repeat(60),
  monitorAppId: environment["VITE_MONITOR_APP_ID"] ?? "local",
  monitorAppKey: environment["VITE_MONITOR_APP_KEY"] ?? "local",
  nativeMonitorAppId: environment["VITE_NATIVE_MONITOR_APP_ID"] ?? "local",
  nativeMonitorAppKey: environment["VITE_NATIVE_MONITOR_APP_KEY"] ?? "local",
} as const;
