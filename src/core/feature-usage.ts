import { serviceKey } from "./service-registry.ts";

/** Counts how often people use the app. */
export interface FeatureUsage {
  recordFeatureUsage(): Promise<void>;
}

export const featureUsageKey = serviceKey<FeatureUsage>("FeatureUsage");
/** Whoever does so: with the account, which loads when it is first used. */
export const appReviewServiceKey = serviceKey<FeatureUsage>("AppReviewService");
