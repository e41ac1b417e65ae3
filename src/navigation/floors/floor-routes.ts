import { pageRoute } from "../../core/page-route.ts";
import type { Building } from "../../positioning/floors/building.ts";
import type { FloorDetectionBloc } from "./floor-detection-bloc.ts";

/** Follows the ride that the floor page has begun. */
export const elevatorRideRoute = pageRoute<{ readonly bloc: FloorDetectionBloc }>("/elevator-ride");
/** Closes with the new lift's id. */
export const addElevatorRoute = pageRoute<undefined, string>("/add-elevator");
export const editElevatorRoute = pageRoute<Building, "edited" | "deleted">("/edit-elevator");
