import { authStatesKey } from "../../core/user/auth-states.ts";
import { ConfigManager } from "../../core/configuration/config-manager.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { BarometerService } from "../../positioning/floors/barometer-service.ts";
import { BuildingDataService } from "../../positioning/floors/building-data-service.ts";
import { ElevatorDetectionService } from "../../positioning/floors/elevator-detection-service.ts";
import { FloorCalculationService } from "../../positioning/floors/floor-calculation-service.ts";
import { VerticalMotion } from "../../positioning/floors/vertical-motion.ts";
import { DeviceSpeechSynthesizerManager } from "../../speech/output/device-speech-synthesizer-manager.ts";
import { SoundPlayer } from "../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import type { FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { DevicePermissions } from "../../ui/permissions/device-permissions.ts";
import { PermissionRequestRecord } from "../../ui/permissions/permission-request-record.ts";
import { FloorPermissions } from "./floor-permissions.ts";
import { FloorSensors } from "./ride/floor-sensors.ts";
import { FloorTtsHelper } from "./ride/floor-tts-helper.ts";
import { FloorsInFront } from "./floors-in-front.ts";

/** What the pages of the floors work with. */
export function floorServices(
  { get, platform: { files, motionSensors } }: Pick<FeatureSurroundings, "get" | "platform">,
  data = new BuildingDataService(files, get(authStatesKey)),
) {
  const barometer = new BarometerService(motionSensors);
  const floors = new FloorsInFront(get(PageStack));
  return {
    barometer,
    sensors: new FloorSensors(barometer, new ElevatorDetectionService(), new VerticalMotion(motionSensors)),
    calculation: new FloorCalculationService(),
    floors,
    asking: new FloorPermissions(floors, get(PermissionRequestRecord)),
    permissions: get(DevicePermissions),
    data,
    map: get(AmapNativeService),
    config: get(ConfigManager),
    events: get(AppEventBusService),
    sounds: get(SoundPlayer),
    vibration: get(VibrateService),
    createVoice: () => new FloorTtsHelper(get(DeviceSpeechSynthesizerManager).createSynthesizer()),
  };
}
