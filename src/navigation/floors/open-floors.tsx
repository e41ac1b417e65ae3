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
import { featurePage, type FeatureParts, type FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { DevicePermissions } from "../../ui/permissions/device-permissions.ts";
import { PermissionRequestRecord } from "../../ui/permissions/permission-request-record.ts";
import { AddElevatorScreen } from "./add-elevator-screen.tsx";
import { EditElevatorScreen } from "./edit-elevator-screen.tsx";
import { ElevatorRideScreen } from "./elevator-ride-screen.tsx";
import { FloorDetectionScreen } from "./floor-detection-screen.tsx";
import { FloorPermissions } from "./floor-permissions.ts";
import { addElevatorRoute, editElevatorRoute, elevatorRideRoute } from "./floor-routes.ts";
import { FloorSensors } from "./floor-sensors.ts";
import { FloorTtsHelper } from "./floor-tts-helper.ts";
import { FloorsInFront } from "./floors-in-front.ts";

export function open({ get, platform: { motionSensors } }: FeatureSurroundings): FeatureParts {
  const barometer = new BarometerService(motionSensors);
  const sensors = new FloorSensors(barometer, new ElevatorDetectionService(), new VerticalMotion(motionSensors));
  const floors = new FloorsInFront(get(PageStack));
  const asking = new FloorPermissions(floors, get(PermissionRequestRecord));
  const shared = {
    ...{ floors, asking, data: get(BuildingDataService) },
    ...{ map: get(AmapNativeService), permissions: get(DevicePermissions) },
  };
  const services = {
    ...{ ...shared, sensors, calculation: new FloorCalculationService() },
    ...{ config: get(ConfigManager), events: get(AppEventBusService) },
    ...{ sounds: get(SoundPlayer), vibration: get(VibrateService) },
    createVoice: () => new FloorTtsHelper(get(DeviceSpeechSynthesizerManager).createSynthesizer()),
  };
  return {
    Tab: ({ tab }) => <FloorDetectionScreen tab={tab} services={services} />,
    pages: [
      featurePage(elevatorRideRoute, (props) => <ElevatorRideScreen {...props} vibration={services.vibration} />),
      featurePage(addElevatorRoute, (props) => <AddElevatorScreen {...props} services={{ ...shared, barometer }} />),
      featurePage(editElevatorRoute, (props) => <EditElevatorScreen {...props} services={shared} />),
    ],
  };
}
