import type { GuidanceCommand } from "../../guidance/commands/guidance-command.ts";
import type { NavigationVibrationHelper } from "../../cues/navigation-vibration-helper.ts";

/** In metres: what one feels is near. */
const near = 30;

/** They wait for nobody. */
export function vibrateFor({ type, dist = 0 }: GuidanceCommand, vibration: NavigationVibrationHelper) {
  switch (type) {
    case "journeyArrived":
    case "transitArrived":
    case "walkingSegmentArrived":
      return void vibration.arrivalVibrate();
    case "headingDeviation":
      return void vibration.offRouteVibrate();
    case "calibrationComplete":
    case "transitApproaching":
    case "transitPassed":
    case "transitAstray":
      return void vibration.strongVibrateOneSecond();
    case "approachingLinkJunction":
    case "approachingLinkTurn":
      // Who sets out hears of the first turn, however far it is.
      return void (dist <= near && vibration.strongVibrateOneSecond());
    case "facilityEntered":
    case "facilityExited":
      return void (Math.trunc(dist) < 1 && vibration.strongVibrateOneSecond());
  }
}
