import { PushButton } from "../../ui/pieces/push-button.tsx";
import type { JourneyBloc } from "./journey-bloc.ts";
import { useSteadyPress } from "./use-steady-press.ts";

/** Whoever has arrived isn't asked whether they want to stop. */
export function EndButton({ bloc, autoFocus = false }: { bloc: JourneyBloc; autoFocus?: boolean }) {
  const end = useSteadyPress(() => bloc.add({ type: "EndRequested" }));
  return (
    <PushButton look="primary" autoFocus={autoFocus} onPress={end}>
      退出导航
    </PushButton>
  );
}
