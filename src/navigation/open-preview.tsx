import { AccessibilityServiceHelper } from "../core/screen-reader/accessibility-service-helper.ts";
import { AmapNativeService } from "../positioning/amap-native-service.ts";
import { CompassService } from "../positioning/compass-service.ts";
import { LocationProvider } from "../positioning/location-provider.ts";
import { NativeMapOperations } from "../ui/map/native-map-operations.ts";
import { featurePage, type FeaturePage, type FeatureSurroundings } from "../ui/modules/feature-module.ts";
import { AddressHere } from "./intent/address-here.ts";
import { JourneyOverviewPage } from "./journey/overview/journey-overview-page.tsx";
import { journeyOverviewRoute } from "./journey/overview/journey-overview-route.ts";
import { createNavigationVoice } from "./open-guidance.ts";
import { JourneyStart } from "./setting-out/journey-start.ts";
import { TransitSegmentMapScreen } from "./preview/map/transit-segment-map-screen.tsx";
import { lineStopsRoute, routeDetailRoute, routePreviewRoute, segmentMapRoute } from "./preview/preview-route.ts";
import type { PreviewServices } from "./preview/preview-services.ts";
import { LineStopsScreen } from "./preview/ride/line-stops-screen.tsx";
import { RouteDetailScreen } from "./preview/ride/route-detail-screen.tsx";
import { RoutePreviewScreen } from "./preview/walk/route-preview-screen.tsx";

/** What one can know of a way, before leaving and on it. */
export function previewPages({ get, platform }: FeatureSurroundings): readonly FeaturePage[] {
  const services: PreviewServices = {
    journeys: get(JourneyStart),
    reader: get(AccessibilityServiceHelper),
    maps: new NativeMapOperations(platform.channels),
    amap: get(AmapNativeService),
    provider: get(LocationProvider),
    here: get(AddressHere),
    createVoice: () => createNavigationVoice(get),
    screenReader: platform.screenReader,
  };
  const underWay = { ...services, provider: get(LocationProvider), compass: get(CompassService) };
  return [
    featurePage(routePreviewRoute, (props) => <RoutePreviewScreen {...props} services={services} />),
    featurePage(routeDetailRoute, (props) => <RouteDetailScreen {...props} services={services} />),
    featurePage(lineStopsRoute, (props) => <LineStopsScreen {...props} services={services} />),
    featurePage(segmentMapRoute, (props) => <TransitSegmentMapScreen {...props} services={services} />),
    featurePage(journeyOverviewRoute, (props) => <JourneyOverviewPage {...props} services={underWay} />),
  ];
}
