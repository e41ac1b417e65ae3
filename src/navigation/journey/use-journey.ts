import { useSyncExternalStore } from "react";
import type { JourneyBloc } from "./journey-bloc.ts";
import type { JourneyState } from "./journey-state.ts";

/** A part of the journey's state. The walker's turns and steps change the state many times a second: ask for what is drawn. */
export const useJourney = <Part>(bloc: JourneyBloc, part: (state: JourneyState) => Part) =>
  useSyncExternalStore(bloc.subscribe, () => part(bloc.state));
