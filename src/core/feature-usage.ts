import { serviceKey } from "./service-registry.ts";

/** Counts how often people use the app. */
export interface FeatureUsage {
  recordFeatureUsage(): Promise<void>;
}

export const featureUsageKey = serviceKey<FeatureUsage>("FeatureUsage");
