import { useUi } from "../../../ui/pages/page-context.ts";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";
import { journeyOverviewRoute } from "./journey-overview-route.ts";

export function OverviewButton({ bloc }: { bloc: JourneyBloc }) {
  const { pages } = useUi();
  return (
    <PushButton aria-label="全览路线" onPress={() => void pages.open(journeyOverviewRoute, { bloc })}>
      全览
    </PushButton>
  );
}
