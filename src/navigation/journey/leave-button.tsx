import { PushButton } from "../../ui/controls/push-button.tsx";
import type { JourneyBloc } from "./journey-bloc.ts";
import { useAskToEnd } from "./use-ask-to-end.ts";

/** Stands at the bottom of each leg's page. */
export function LeaveButton({ bloc }: { bloc: JourneyBloc }) {
  const askToEnd = useAskToEnd(bloc);
  return (
    <PushButton aria-label="退出导航" onPress={() => void askToEnd()}>
      退出
    </PushButton>
  );
}
