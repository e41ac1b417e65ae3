import { useRef, useState } from "react";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useShown } from "../../ui/behaviours/use-shown.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { SearchBloc, type SearchNeighbours } from "./search-bloc.ts";
import type { SearchSettings } from "../page-routes/search-route.ts";

/** A search box with what it finds. */
export function useSearch(settings: SearchSettings, neighbours: Omit<SearchNeighbours, "shown">) {
  const { platform } = useUi();
  const shown = useShown();
  const bloc = useBloc(() => new SearchBloc(settings, { ...neighbours, shown }));
  const state = useBlocState(bloc);
  const [text, setText] = useState(settings.initialKeyword ?? "");
  const box = useRef<HTMLInputElement>(null);
  const location = neighbours.whereabouts.known(settings.currentLocation);
  return {
    bloc,
    state,
    text,
    setText,
    box,
    location,
    /** Nothing is looked for. */
    isHome: text === "" && state.query === "" && !state.errorMessage,
    userCity: state.city ?? location?.city,
    change: (next: string, isComposing: boolean) => {
      setText(next);
      bloc.add({ type: "queryChanged", text: next, isComposing });
    },
    /** Who has spoken hears how many there are. */
    submit: (keyword: string, isCounted = false) => {
      platform.system.hideKeyboard();
      setText(keyword);
      bloc.add({ type: "submitted", keyword, isCounted });
    },
    clear: () => {
      setText("");
      bloc.add({ type: "cleared" });
      box.current?.focus();
    },
  };
}
