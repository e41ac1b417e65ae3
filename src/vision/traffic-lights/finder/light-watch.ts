import type { DetectStrategy } from "./detect-strategy.ts";
import { colorEvidence } from "./light-color-verifier.ts";
import { LightTracker } from "./light-tracker.ts";
import { checkPicture, type Picture } from "./picture.ts";
import { SmallTargetConfirmer, type SmallTargetReport } from "./small-target-confirmer.ts";
import { SteadyLights, sureRed } from "./steady-lights.ts";
import { TiledLightDetector, type DetectionPass, type RunDetector } from "./tiled-light-detector.ts";
import { leastProb, longestTrust, red, type TrafficLight } from "./traffic-light.ts";
import { turnBox, turnUpright } from "./upright-picture.ts";

export type WatchOrder = {
  /** When the picture was taken, in milliseconds. */
  readonly time: number;
  readonly strategy: DetectStrategy;
  /** How far upright things stand aslant in the picture, clockwise and in degrees. */
  readonly slant?: number;
};

export type WatchedPicture = {
  /** In pixels of the camera's picture, however that was turned to be searched. */
  readonly lights: readonly TrafficLight[];
  /** There is a green lamp, too, but nobody can say that it counts. */
  readonly isInDoubt: boolean;
  readonly rawCount: number;
  readonly trackCount: number;
  readonly smallTargets: Pick<SmallTargetReport, "checked" | "kept" | "rejected">;
  readonly width: number;
  readonly height: number;
  readonly mode: DetectionPass["mode"];
  readonly debugLines: readonly string[];
  /** How long each stage took, in milliseconds. */
  readonly spent: { readonly infer: number; readonly confirm: number; readonly smooth: number };
};

/**
 * What may be a red lamp from here on holds a green one back. Of 81 green lamps none was held back without need; of four red ones that
 * were missed beside a green one, behind a pole or in the rain, three were noticed so.
 */
export const leastDoubt = 0.2;

/** Looks at one picture of a crossing after the other, and remembers where the lights were. */
export class LightWatch {
  /** All that is remembered lies where it was in the last picture that was searched. */
  private last: { readonly width: number; readonly height: number; readonly slant: number } | undefined;
  private previousLights: readonly TrafficLight[] = [];
  /** The last red lamps that were seen, and when. */
  private lastReds: { readonly lights: readonly TrafficLight[]; readonly time: number } | undefined;
  private readonly detector: TiledLightDetector;
  private readonly confirmer: SmallTargetConfirmer;
  private readonly tracker = new LightTracker();
  private readonly steady = new SteadyLights();

  constructor(runDetector: RunDetector) {
    this.detector = new TiledLightDetector(runDetector);
    this.confirmer = new SmallTargetConfirmer(runDetector);
  }

  /** What is reported early is sure enough to be told, but hasn't had its second look. */
  async look(
    taken: Picture,
    { time, strategy, slant = 0 }: WatchOrder,
    reportEarly: (lights: readonly TrafficLight[]) => void,
  ): Promise<WatchedPicture> {
    checkPicture(taken);
    const start = performance.now();
    const { picture, turned } = turnUpright(taken, slant);
    const asTaken = (lights: readonly TrafficLight[]) =>
      turned === 0 ? lights : lights.map((light) => turnBox(light, turned, picture, taken));
    this.follow(picture, slant - turned);
    this.detector.setStrategy(strategy);
    const pass = await this.detector.detectFrame(picture, time, this.previousLights, (lights) => {
      const sure = lights.filter(
        (light) => light.prob >= (light.label === red ? sureRed : 0.55) && colorEvidence(light, picture).ok,
      );
      if (sure.length > 0) reportEarly(asTaken(sure));
    });
    const inferred = performance.now();
    const found = pass.lights.filter(({ prob }) => prob >= leastProb);
    const { lights, dropped, ...smallTargets } = await this.confirmer.confirmSmallTargets(found, picture);
    const faint = pass.lights.filter(({ prob }) => prob < leastProb);
    // What only the first look takes for a red lamp may still be one.
    const doubts = [...faint, ...dropped.filter(({ label }) => label === red)];
    const confirmed = performance.now();
    this.tracker.updateTracks({ picture, time, finalLights: lights, rawLights: found });
    const reds = lights.filter(({ label }) => label === red);
    // Around a green lamp alone, a red one that this picture has missed would be out of view for the next ones, too. It is looked for as
    // long as it is told.
    let missed: readonly TrafficLight[] = [];
    if (reds.length > 0) this.lastReds = { lights: reds, time };
    else if (this.lastReds && time - this.lastReds.time <= longestTrust) missed = this.lastReds.lights;
    // A doubt alone isn't followed: lamps elsewhere would be found late.
    this.previousLights = lights.length > 0 ? [...lights, ...doubts, ...missed] : [];
    return {
      lights: asTaken(this.steady.tellable(lights, time, picture, doubts)),
      isInDoubt: this.steady.isInDoubt,
      rawCount: found.length,
      trackCount: this.tracker.tracks.length,
      smallTargets,
      width: taken.width,
      height: taken.height,
      mode: pass.mode,
      debugLines: pass.debugLines,
      spent: { infer: inferred - start, confirm: confirmed - inferred, smooth: performance.now() - confirmed },
    };
  }

  /** The phone sways, and one picture is turned where the last wasn't: what is known moves along. */
  private follow({ width, height }: Picture, slant: number) {
    const { last } = this;
    this.last = { width, height, slant };
    if (!last || (last.width === width && last.height === height && last.slant === slant)) return;
    const move = (light: TrafficLight) => turnBox(light, slant - last.slant, last, this.last);
    this.previousLights = this.previousLights.map(move);
    if (this.lastReds) this.lastReds = { ...this.lastReds, lights: this.lastReds.lights.map(move) };
    this.tracker.move(move);
    this.steady.move(move);
  }
}
