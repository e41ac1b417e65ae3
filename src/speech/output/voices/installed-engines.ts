import { logOf, print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import type { Channels } from "../../../platform/channels.ts";

const log = logOf("DeviceSpeechVoiceManager");

export type EngineInfo = {
  /** The engine's package name. */
  readonly name: string;
  readonly label: string;
  readonly isDefault: boolean;
};

export const printEngineInfo = ({ name, label, isDefault }: EngineInfo) =>
  `EngineInfo(name: ${name}, label: ${label}, isDefault: ${isDefault})`;

const knownLabels: Readonly<Record<string, string>> = {
  "com.google.android.tts": "Google 文字转语音",
  "com.samsung.SMT": "三星文字转语音",
  "com.iflytek.speechcloud": "讯飞语音引擎",
  "com.baidu.duersdk.opensdk": "百度语音引擎",
  "com.svox.pico": "Pico TTS",
};

type EngineMap = Readonly<Record<string, unknown>>;

/** Asks the app's own native side which engines are on the phone. Never fails. */
export class TtsEngineChannel {
  constructor(private readonly channels: Channels) {}

  async getEnginesWithLabels(): Promise<EngineMap[]> {
    try {
      const reply = await this.channels.invoke("com.kestrova.app/tts_engine", "getEnginesWithLabels", undefined, 4000);
      if (reply === null || reply === undefined) {
        print("TtsEngineChannel: 获取引擎列表返回 null");
        return [];
      }
      return (reply as unknown[]).filter(
        (item): item is EngineMap => typeof item === "object" && item !== null && Object.keys(item).length > 0,
      );
    } catch (error) {
      print(() => `TtsEngineChannel: 获取引擎列表失败 - ${printed(error)}`);
      return [];
    }
  }
}

/** The speech engines on the phone. */
export class InstalledEngines {
  constructor(private readonly channel: TtsEngineChannel) {}

  async getAvailableEngines(): Promise<EngineInfo[]> {
    log("获取可用引擎列表...");
    const engines = (await this.channel.getEnginesWithLabels()).map((map) => {
      log(() => `解析引擎 - name=${printed(map["name"])}, label=${printed(map["label"])}`);
      return engineFromMap(map);
    });
    log(() => `共获取到 ${engines.length} 个引擎`);
    return engines;
  }

  async isEngineAvailable(name: string) {
    return (await this.getAvailableEngines()).some((engine) => engine.name === name);
  }

  async getDefaultEngine() {
    return defaultEngineOf(await this.getAvailableEngines());
  }
}

export const defaultEngineOf = (engines: readonly EngineInfo[]) =>
  engines.find(({ isDefault }) => isDefault) ?? engines[0];

function engineFromMap(map: EngineMap): EngineInfo {
  const textOf = (value: unknown) => (value === undefined || value === null ? undefined : printed(value));
  const name = textOf(map["name"]) ?? "";
  return {
    name,
    label: textOf(map["label"]) ?? labelFor(name),
    isDefault: ("isDefault" in map ? map["isDefault"] : map["default"]) === true,
  };
}

/** Package names end with the maker's or the product's name, or with "tts" after it. */
function labelFor(name: string) {
  const parts = name.split(".");
  const last = parts.at(-1);
  return (
    knownLabels[name] ??
    ((parts.length >= 2 && last !== "tts" && last) || (parts.length >= 3 && parts.at(-2)) || name || "未知引擎")
  );
}
