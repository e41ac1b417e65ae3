/** What the map SDK tells each second. Whole metres and seconds. */
export type SdkProgress = {
  readonly segmentRemain: number;
  readonly routeRemain?: number | undefined;
  readonly routeRemainTime?: number | undefined;
  readonly stepIndex?: number | undefined;
  readonly linkIndex?: number | undefined;
  readonly iconTypeName?: string | undefined;
  readonly roadName?: string | undefined;
  readonly nextRoadName?: string | undefined;
};

/** As the map SDK counts, from 0. */
export type PlaceInSteps = {
  readonly step?: number | undefined;
  readonly link?: number | undefined;
  readonly point?: number | undefined;
};
