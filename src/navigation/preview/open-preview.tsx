import { AccessibilityServiceHelper } from "../../core/screen-reader/accessibility-service-helper.ts";
import { NativeMapOperations } from "../../ui/map/native-map-operations.ts";
import { featurePage, type FeaturePage, type FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import { JourneyStart } from "../routes/confirm/journey-start.ts";
import { routePreviewRoute } from "./preview-route.ts";
import { RoutePreviewScreen } from "./walk/route-preview-screen.tsx";

/** What one can know of a way before leaving. */
export function previewPages({ get, platform }: FeatureSurroundings): readonly FeaturePage[] {
  const maps = new NativeMapOperations(platform.channels);
  const services = { journeys: get(JourneyStart), reader: get(AccessibilityServiceHelper) };
  return [featurePage(routePreviewRoute, (props) => <RoutePreviewScreen {...props} maps={maps} services={services} />)];
}
