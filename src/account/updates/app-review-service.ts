import type { PreferenceStore } from "../../core/preference-store.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

const countKey = "photo_usage_count";

/** Counts how often the app has been of use. */
export class AppReviewService {
  constructor(private readonly preferences: PreferenceStore) {}

  async recordFeatureUsage() {
    try {
      const count = ((await this.preferences.getNumber(countKey)) ?? 0) + 1;
      await this.preferences.set(countKey, count);
      print(() => `AppReviewService: 功能使用次数: ${count}`);
    } catch (error) {
      print(() => `AppReviewService: 记录使用次数失败: ${printed(error)}`);
    }
  }
}
