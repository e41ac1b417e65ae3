import { useEffect, useState, useSyncExternalStore } from "react";
import type { JourneyBloc } from "./journey-bloc.ts";
import type { JourneyState } from "./journey-state.ts";

/** In milliseconds: four metres of walking. */
const calm = 3000;

/** A part of the journey's state. The walker's turns and steps change the state many times a second: ask for what is drawn. */
export const useJourney = <Part>(bloc: JourneyBloc, part: (state: JourneyState) => Part) =>
  useSyncExternalStore(bloc.subscribe, () => part(bloc.state));

/** The whole state, now and then: for figures that change with each step and that nobody watches. */
export function useCalmJourney(bloc: JourneyBloc) {
  const [state, setState] = useState(bloc.state);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const leave = bloc.subscribe(() => {
      timer ??= setTimeout(() => {
        timer = undefined;
        setState(bloc.state);
      }, calm);
    });
    return () => {
      leave();
      clearTimeout(timer);
    };
  }, [bloc]);
  return state;
}
