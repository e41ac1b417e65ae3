import { SafeJsonParser, type JsonMap } from "./safe-json-parser.ts";

export type FloorDetectionConfig = { readonly isMuted: boolean };

export const defaultFloorDetectionConfig: FloorDetectionConfig = { isMuted: false };

export function floorDetectionConfigFromJson(map: JsonMap): FloorDetectionConfig {
  return { isMuted: SafeJsonParser.parseBool(map, "isMuted", false) };
}

export const printFloorDetectionConfig = ({ isMuted }: FloorDetectionConfig) =>
  `FloorDetectionConfig(isMuted: ${isMuted})`;
