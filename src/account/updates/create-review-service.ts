import { announcerKey } from "../../core/announcer.ts";
import { QuestionMoments } from "../../core/user/question-moments.ts";
import { httpClientKey } from "../../core/cloud/http-client.ts";
import { PreferenceStore } from "../../core/storage/preference-store.ts";
import type { GetService } from "../../core/service-registry.ts";
import type { Platform } from "../../platform/platform.ts";
import { DeviceSpeechSynthesizerManager } from "../../speech/output/device-speech-synthesizer-manager.ts";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { AppReviewService } from "./app-review-service.ts";
import { AppStoreService } from "./app-store-service.ts";

export function createReviewService(get: GetService, { appReview, device, links }: Platform) {
  return new AppReviewService({
    preferences: get(PreferenceStore),
    http: get(httpClientKey),
    review: appReview,
    // A dialog would talk into a sentence that is still heard.
    isCalm: () => get(QuestionMoments).mayAsk && !get(DeviceSpeechSynthesizerManager).isSpeaking,
    // Only an app with a screen has somebody who announces.
    showRatingPrompt: () =>
      new AppStoreService({ device, links, pages: get(PageStack), announcer: get(announcerKey) }).showRatingPrompt(),
  });
}
