import { pageRoute } from "../../../core/page-route.ts";
import type { JourneyBloc } from "../journey-bloc.ts";

export const journeyOverviewRoute = pageRoute<{ readonly bloc: JourneyBloc }>("/journeyOverview");
