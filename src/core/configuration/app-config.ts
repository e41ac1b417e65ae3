import { cameraConfigFromJson, defaultCameraConfig, type CameraConfig } from "./camera-config.ts";
import {
  authConfigToJson,
  chatConfigToJson,
  defaultAuthConfig,
  defaultChatConfig,
  defaultIntentClassifierConfig,
  defaultNetworkConfig,
  intentClassifierConfigToJson,
  type AuthConfig,
  type ChatConfig,
  type IntentClassifierConfig,
  type NetworkConfig,
} from "./fixed-configs.ts";
import {
  defaultFloorDetectionConfig,
  floorDetectionConfigFromJson,
  type FloorDetectionConfig,
} from "./floor-detection-config.ts";
import {
  defaultNavigationConfig,
  isNavigationConfigValid,
  navigationConfigFromJson,
  navigationConfigToJson,
  type NavigationConfig,
} from "./navigation-config.ts";
import { readRecord, SafeJsonParser, type JsonMap } from "./safe-json-parser.ts";
import {
  defaultShortcutConfig,
  shortcutConfigFromJson,
  shortcutConfigToJson,
  type ShortcutConfig,
} from "./shortcut-config.ts";
import { defaultVoiceConfig, isVoiceConfigValid, voiceConfigFromJson, type VoiceConfig } from "./voice-config.ts";

export type ConfigDomains = {
  readonly auth: AuthConfig;
  readonly voice: VoiceConfig;
  readonly network: NetworkConfig;
  readonly intentClassifier: IntentClassifierConfig;
  readonly chat: ChatConfig;
  readonly camera: CameraConfig;
  readonly navigation: NavigationConfig;
  readonly shortcut: ShortcutConfig;
  readonly floorDetection: FloorDetectionConfig;
};
export type ConfigDomain = keyof ConfigDomains;
export type AppConfig = ConfigDomains & { readonly version: string; readonly lastUpdated: Date };

type DomainForm<T> = {
  readonly recordName: string;
  readonly defaults: T;
  /** Absent for the domains that are written as they are. */
  readonly toJson?: (config: T) => object;
  /** Absent for the domains that always start from their defaults. */
  readonly fromJson?: (map: JsonMap) => T;
};

/** Every domain in its fixed order. */
export const configDomains: { readonly [D in ConfigDomain]: DomainForm<ConfigDomains[D]> } = {
  auth: { recordName: "AuthConfig", defaults: defaultAuthConfig, toJson: authConfigToJson },
  voice: { recordName: "VoiceConfig", defaults: defaultVoiceConfig, fromJson: voiceConfigFromJson },
  network: { recordName: "NetworkConfig", defaults: defaultNetworkConfig },
  intentClassifier: {
    recordName: "IntentClassifierConfig",
    defaults: defaultIntentClassifierConfig,
    toJson: intentClassifierConfigToJson,
  },
  chat: { recordName: "ChatConfig", defaults: defaultChatConfig, toJson: chatConfigToJson },
  camera: { recordName: "CameraConfig", defaults: defaultCameraConfig, fromJson: cameraConfigFromJson },
  navigation: {
    recordName: "NavigationConfig",
    defaults: defaultNavigationConfig,
    toJson: navigationConfigToJson,
    fromJson: navigationConfigFromJson,
  },
  shortcut: {
    recordName: "ShortcutConfig",
    defaults: defaultShortcutConfig,
    toJson: shortcutConfigToJson,
    fromJson: shortcutConfigFromJson,
  },
  floorDetection: {
    recordName: "FloorDetectionConfig",
    defaults: defaultFloorDetectionConfig,
    fromJson: floorDetectionConfigFromJson,
  },
};
export const configDomainNames = Object.keys(configDomains) as ConfigDomain[];

function mapDomains(take: <D extends ConfigDomain>(form: DomainForm<ConfigDomains[D]>, domain: D) => unknown) {
  return Object.fromEntries(configDomainNames.map((domain) => [domain, take(configDomains[domain] as never, domain)]));
}

export function defaultAppConfig(): AppConfig {
  const domains = mapDomains((form) => form.defaults) as ConfigDomains;
  return { ...domains, version: "1.0.0", lastUpdated: new Date() };
}

export function appConfigFromJson(json: unknown): AppConfig {
  return readRecord("AppConfig", json, defaultAppConfig(), (map) => ({
    ...(mapDomains(({ recordName, defaults, fromJson }, domain) =>
      fromJson ? readRecord(recordName, map[domain], defaults, fromJson) : defaults,
    ) as ConfigDomains),
    version: SafeJsonParser.parseString(map, "version", "1.0.0"),
    lastUpdated: SafeJsonParser.parseDate(map, "lastUpdated", new Date()),
  }));
}

export function domainToJson<D extends ConfigDomain>(domain: D, config: ConfigDomains[D]) {
  return configDomains[domain].toJson?.(config) ?? config;
}

export function appConfigToJson(config: AppConfig) {
  return {
    ...mapDomains((_, domain) => domainToJson(domain, config[domain])),
    version: config.version,
    lastUpdated: config.lastUpdated.toISOString(),
  };
}

export function invalidConfigDomains(config: AppConfig): ConfigDomain[] {
  const invalid: ConfigDomain[] = [];
  if (!isVoiceConfigValid(config.voice)) invalid.push("voice");
  if (!isNavigationConfigValid(config.navigation)) invalid.push("navigation");
  return invalid;
}

export const printAppConfig = ({ version, lastUpdated }: AppConfig) =>
  `AppConfig(version: ${version}, lastUpdated: ${lastUpdated.toISOString()}, domains: ${configDomainNames.length})`;
