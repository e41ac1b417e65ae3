import type { FeatureUsage } from "../../core/feature-usage.ts";
import { print } from "../../core/print.ts";

/** Counts what people use on the pages of the recognition tab. */
export const subPageUsage = (usage: FeatureUsage): FeatureUsage => ({
  recordFeatureUsage() {
    print("RecognitionScreen: 子页面功能使用完成，记录使用次数");
    return usage.recordFeatureUsage();
  },
});
