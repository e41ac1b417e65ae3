import { serveFunctions } from "../../../platform/workers/serve-functions.ts";
import { LampEngine, type Look } from "./engine/lamp-engine.ts";
import { LightWatch, type WatchOrder } from "./light-watch.ts";
import type { Picture } from "./picture.ts";
import { Turns, type TurnKind } from "./turns.ts";

const engine = new LampEngine();
const turns = new Turns();
const detectorFor = (kind: TurnKind) => (picture: Picture, look: Look) =>
  turns.take(kind, () => engine.detect(picture, 0.45, 0.2, look));

let current: { readonly id: string; readonly watch: LightWatch } | undefined;

const functions = {
  load: (model: Uint8Array<ArrayBuffer>) => engine.load(model),

  /** `id` tells one time of watching from the next, which must not know the lights of the last. */
  watch: (id: string, picture: Picture, order: WatchOrder, early: MessagePort) => {
    if (current?.id !== id) current = { id, watch: new LightWatch(detectorFor("live")) };
    return current.watch.look(picture, order, (lights) => early.postMessage(lights));
  },

  detect: (picture: Picture) => detectorFor("photo")(picture, "first"),
};
export type TrafficLightFinderFunctions = typeof functions;

serveFunctions(functions);
