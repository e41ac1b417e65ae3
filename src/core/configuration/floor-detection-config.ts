import { readRecord, SafeJsonParser } from "./safe-json-parser.ts";

export type FloorDetectionConfig = { readonly isMuted: boolean };

export const defaultFloorDetectionConfig: FloorDetectionConfig = { isMuted: false };

export function floorDetectionConfigFromJson(json: unknown): FloorDetectionConfig {
  return readRecord(
    "FloorDetectionConfig",
    json,
    () => defaultFloorDetectionConfig,
    (map) => ({ isMuted: SafeJsonParser.parseBool(map, "isMuted", false) }),
  );
}

export const printFloorDetectionConfig = ({ isMuted }: FloorDetectionConfig) =>
  `FloorDetectionConfig(isMuted: ${isMuted})`;
