import { MethodChannels } from "../../platform/channels.ts";
import { provideTextEngine } from "./engine/text-engine-channel.ts";
import { PaddleOcrPlugin } from "./paddle-ocr-plugin.ts";

/** The one reader of print on this phone. Its worker starts with the first reading. */
export function openTextEngine(phone: Parameters<typeof provideTextEngine>[1]) {
  const channels = new MethodChannels();
  provideTextEngine(channels, phone);
  return new PaddleOcrPlugin(channels);
}
