import { floorName } from "../../../positioning/floors/floor-calibration.ts";
import type { SoundPlayer } from "../../../speech/sounds/sound-player.ts";
import type { VibrateService } from "../../../speech/sounds/vibrate-service.ts";
import type { FloorTtsHelper } from "./floor-tts-helper.ts";

const arrivalVibration = 2000;

/** What the user hears and feels of a ride: a hum while the car moves, and the arrival. */
export class RideSignals {
  private isMuted = false;
  private isMoving = false;
  private hum: string | undefined;

  constructor(
    private readonly sounds: SoundPlayer,
    private readonly vibration: VibrateService,
    private readonly voice: FloorTtsHelper,
  ) {}

  setMuted(isMuted: boolean) {
    if (isMuted === this.isMuted) return;
    this.isMuted = isMuted;
    this.voice.setMuted(isMuted);
    this.followCar(this.isMoving);
  }

  followCar(isMoving: boolean) {
    this.isMoving = isMoving;
    if (isMoving && !this.isMuted) this.hum ??= this.sounds.playSound("elevator");
    else if (this.hum !== undefined) {
      this.sounds.stopSound(this.hum);
      this.hum = undefined;
    }
  }

  arrive(target: string) {
    this.followCar(false);
    void this.vibration.continuousVibration(arrivalVibration);
    this.voice.announce(`${floorName(target)}，到了`);
  }

  /** Nothing is said of a ride that is over. */
  end() {
    this.followCar(false);
    void this.voice.fallSilent();
  }

  release() {
    this.followCar(false);
    this.voice.release();
  }
}
