import { DebugService } from "../../../core/debug-service.ts";
import { AppEventBusService } from "../../../core/events/app-event-bus-service.ts";
import { MotionManager } from "../../../positioning/motion-manager.ts";
import { SlantSensor } from "../../../positioning/slant-sensor.ts";
import { DeviceSpeechSynthesizerManager } from "../../../speech/output/device-speech-synthesizer-manager.ts";
import { SoundPlayer } from "../../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../../speech/sounds/vibrate-service.ts";
import { DevicePermissions } from "../../../ui/permissions/device-permissions.ts";
import { CameraService } from "../../camera/camera-service.ts";
import type { OpenSubPage } from "../../modes/recognition-sub-page.ts";
import { TrafficLightFinder } from "../finder/traffic-light-finder.ts";
import { TrafficLightScreen } from "./traffic-light-screen.tsx";

export const openSubPage: OpenSubPage = ({ get }) => {
  const camera = get(CameraService);
  const services = {
    camera,
    debug: get(DebugService),
    permissions: get(DevicePermissions),
    finder: new TrafficLightFinder(camera.connectFrames),
    motion: get(MotionManager),
    slant: get(SlantSensor),
    speech: get(DeviceSpeechSynthesizerManager).createSynthesizer(),
    sounds: get(SoundPlayer),
    vibration: get(VibrateService),
    events: get(AppEventBusService),
  };
  return ({ tab }) => <TrafficLightScreen tab={tab} services={services} />;
};
