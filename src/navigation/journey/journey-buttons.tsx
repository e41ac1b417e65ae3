import { useRef, useState } from "react";
import type { AppRouteService } from "../../core/routes/app-route-service.ts";
import { appRouteTarget } from "../../core/routes/app-route-target.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { showConfirmationDialog } from "../../ui/dialogs/generic-dialog.tsx";
import { Icon } from "../../ui/icons/icon.tsx";
import { useUi } from "../../ui/pages/page-context.ts";
import type { JourneyBloc } from "./journey-bloc.ts";
import { segmentIndexOf } from "./journey-state.ts";
import { journeyOverviewRoute } from "./overview/journey-overview-route.ts";
import { nextStepOf } from "./riding/next-step.ts";
import { useJourney } from "./use-journey.ts";
import { useSettled } from "./use-settled.ts";

// They stand at the bottom of each leg's page.

/** The way out of a journey, which is asked for once. */
export function useAskToEnd(bloc: JourneyBloc) {
  const { pages } = useUi();
  return async () => {
    const texts = { title: "结束导航", message: "确定要结束当前导航吗？", confirmLabel: "结束", destructive: true };
    if (await showConfirmationDialog(pages, texts)) bloc.add({ type: "EndRequested" });
  };
}

export function LeaveButton({ bloc }: { bloc: JourneyBloc }) {
  const askToEnd = useAskToEnd(bloc);
  return (
    <PushButton aria-label="退出导航" onPress={() => void askToEnd()}>
      退出
    </PushButton>
  );
}

export function OverviewButton({ bloc }: { bloc: JourneyBloc }) {
  const { pages } = useUi();
  return (
    <PushButton aria-label="全览路线" onPress={() => void pages.open(journeyOverviewRoute, { bloc })}>
      全览
    </PushButton>
  );
}

const exploring = appRouteTarget(["recognition", "autoExplore"]);

/** What is around, told by the camera. */
export const ExploreButton = ({ routes }: { routes: AppRouteService }) => (
  <PushButton onPress={() => routes.validateAndDispatch(exploring)}>探索</PushButton>
);

/** Leads on from the present leg. */
export function NextStepButton({ bloc, onPress }: { bloc: JourneyBloc; onPress: () => void }) {
  const journey = useJourney(bloc, (state) => state.journey);
  useJourney(bloc, (state) => state.selectedBusLines);
  const [hasArrived, setArrived] = useState(false);
  const step = nextStepOf(bloc.state);
  const isLast = segmentIndexOf(bloc.state) === journey.path.segments.length - 1;
  const isSettled = useSettled();
  const press = () => {
    setArrived(isLast);
    onPress();
  };
  if (hasArrived) return <EndButton bloc={bloc} />;
  return (
    <PushButton look="primary" aria-label={step.spoken} isDisabled={!isSettled} onPress={press}>
      <Icon name={step.icon} /> {step.shown}
    </PushButton>
  );
}

/** Whoever has arrived isn't asked whether they want to stop. */
export function EndButton({ bloc }: { bloc: JourneyBloc }) {
  const isSettled = useSettled();
  const button = useRef<HTMLButtonElement>(null);
  useFocusRescue(button, isSettled ? "settled" : undefined);
  return (
    <PushButton ref={button} look="primary" isDisabled={!isSettled} onPress={() => bloc.add({ type: "EndRequested" })}>
      退出导航
    </PushButton>
  );
}
