import { useState, useSyncExternalStore } from "react";
import type { FloorDetectionBloc } from "../floor-detection-bloc.ts";
import type { FloorDetectionState } from "../floor-detection-state.ts";

/** The state as a page shows it: what only the barometer changes, several times a second, draws nothing anew. */
export function useFloorState(bloc: FloorDetectionBloc): FloorDetectionState {
  const [read] = useState(() => steadyState(bloc));
  return useSyncExternalStore(bloc.subscribe, read);
}

function steadyState(bloc: FloorDetectionBloc) {
  let shown = bloc.state;
  return () => {
    if (!looksAlike(shown, bloc.state)) shown = bloc.state;
    return shown;
  };
}

/** A newer state has every field of the older one. */
function looksAlike(old: FloorDetectionState, next: FloorDetectionState) {
  const keys = Object.keys(next) as (keyof FloorDetectionState)[];
  const steady = keys.filter((key) => key !== "currentPressure" && key !== "estimate");
  return old.estimate?.label === next.estimate?.label && steady.every((key) => Object.is(old[key], next[key]));
}
