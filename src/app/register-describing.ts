import { AppFileRepository } from "../conversations/photos/app-file-repository.ts";
import { AuthServiceV2 } from "../account/login/auth-service-v2.ts";
import { StreamedAnswers } from "../agents/answers/streamed-answers.ts";
import { Assistant } from "../agents/assistant.ts";
import { LookoutAgent } from "../vision/lookout/lookout-agent.ts";
import { PhotoCapture } from "../vision/lookout/photo-capture.ts";
import { PhotoPreparation } from "../vision/lookout/photo-preparation.ts";
import { ConversationManagerV2 } from "../conversations/conversation-manager-v2.ts";
import { AppEventBusService } from "../core/events/app-event-bus-service.ts";
import type { ServiceRegistry } from "../core/service-registry.ts";
import type { Platform } from "../platform/platform.ts";
import { CameraService } from "../vision/camera/camera-service.ts";
import { ImageCompressHelper } from "../vision/images/image-compress-helper.ts";
import { ImageFormatHelper } from "../vision/images/image-format-helper.ts";
import { ImageResizeHelper } from "../vision/images/image-resize-helper.ts";
import { ImageWork } from "../vision/images/image-work.ts";

/** What files photos, makes them smaller, and has them described. */
export function registerDescribing(registry: ServiceRegistry, { files, connectivity }: Platform) {
  const get = registry.resolve.bind(registry) as ServiceRegistry["resolve"];
  registry.registerLazySingleton(AppFileRepository, () => new AppFileRepository(files, get(AuthServiceV2)));
  registry.registerLazySingleton(ImageWork, () => new ImageWork());
  registry.registerLazySingleton(ImageFormatHelper, () => new ImageFormatHelper(files));
  registry.registerLazySingleton(ImageCompressHelper, () => new ImageCompressHelper(files, get(ImageWork)));
  registry.registerLazySingleton(ImageResizeHelper, () => new ImageResizeHelper(files, get(ImageWork)));
  registry.registerLazySingleton(LookoutAgent, () => {
    return new LookoutAgent({
      assistant: get(Assistant),
      conversations: get(ConversationManagerV2),
      answers: get(StreamedAnswers),
      capture: new PhotoCapture(get(CameraService)),
      photos: new PhotoPreparation(files, get(AppFileRepository), get(ImageResizeHelper)),
      images: get(ImageWork),
      events: get(AppEventBusService),
      connectivity,
      files,
    });
  });
}
