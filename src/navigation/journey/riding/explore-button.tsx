import type { AppRouteService } from "../../../core/routes/app-route-service.ts";
import { appRouteTarget } from "../../../core/routes/app-route-target.ts";
import { PushButton } from "../../../ui/controls/push-button.tsx";

const exploring = appRouteTarget(["recognition", "autoExplore"]);

/** What is around, told by the camera. */
export const ExploreButton = ({ routes }: { routes: AppRouteService }) => (
  <PushButton onPress={() => routes.validateAndDispatch(exploring)}>探索</PushButton>
);
