import { printed, printedReal } from "../printed-form.ts";
import { SafeJsonParser, type JsonMap } from "./safe-json-parser.ts";
import { clamp } from "../../platform/numbers/clamp.ts";

export type VoiceConfig = {
  readonly locale: string;
  /** The voice's name; empty for the engine's own choice. */
  readonly name: string;
  readonly rate: number;
  readonly pitch: number;
  readonly volume: number;
  /** The speech engine's package name; absent for the phone's own. */
  readonly engine?: string | undefined;
};

export const defaultVoiceConfig: VoiceConfig = {
  locale: "zh-CN",
  name: "",
  rate: 0.7,
  pitch: 1,
  volume: 1,
  engine: undefined,
};

export function voiceConfigFromJson(map: JsonMap): VoiceConfig {
  const { parseString, parseOptionalString, parseDouble } = SafeJsonParser;
  return {
    locale: parseString(map, "locale", parseString(map, "language", defaultVoiceConfig.locale)),
    name: parseString(map, "name", parseString(map, "voiceId", defaultVoiceConfig.name)),
    rate: clamp(parseDouble(map, "rate", defaultVoiceConfig.rate), 0.1, 1),
    pitch: clamp(parseDouble(map, "pitch", defaultVoiceConfig.pitch), 0.5, 1),
    volume: clamp(parseDouble(map, "volume", defaultVoiceConfig.volume), 0, 1),
    engine: parseOptionalString(map, "engine"),
  };
}

export function isVoiceConfigValid({ locale, name, rate, pitch, volume }: VoiceConfig) {
  const isWithin = (value: number, lowest: number, highest: number) => value >= lowest && value <= highest;
  return locale !== "" && name !== "" && isWithin(rate, 0.1, 1) && isWithin(pitch, 0.5, 1) && isWithin(volume, 0, 1);
}

export function printVoiceConfig({ locale, name, rate, pitch, volume, engine }: VoiceConfig) {
  return `VoiceConfig(locale: ${locale}, name: ${name}, rate: ${printedReal(rate)}, pitch: ${printedReal(pitch)}, volume: ${printedReal(volume)}, engine: ${printed(engine)})`;
}
