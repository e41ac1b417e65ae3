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

function looksAlike(a: FloorDetectionState, b: FloorDetectionState) {
  const keys = new Set([...Object.keys(a), ...Object.keys(b)] as (keyof FloorDetectionState)[]);
  keys.delete("currentPressure");
  keys.delete("estimate");
  return a.estimate?.label === b.estimate?.label && [...keys].every((key) => Object.is(a[key], b[key]));
}
