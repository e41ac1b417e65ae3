import { CommandAnswers } from "../agents/answers/command-answers.ts";
import { Assistant } from "../agents/assistant.ts";
import { ConversationManagerV2 } from "../conversations/conversation-manager-v2.ts";
import { ImageSaverService } from "../conversations/photos/image-saver-service.ts";
import { AppEventBusService } from "../core/events/app-event-bus-service.ts";
import type { GetService } from "../core/service-registry.ts";
import { UserData } from "../core/user/user-data.ts";
import { SystemSound } from "../speech/sounds/system-sound.ts";
import { VibrateService } from "../speech/sounds/vibrate-service.ts";
import { DevicePermissions } from "../ui/permissions/device-permissions.ts";
import { featurePage, type FeatureParts, type FeatureSurroundings } from "../ui/modules/feature-module.ts";
import { ChatAgent } from "./chat-agent.ts";
import { ImagePreviewPage } from "./preview/image-preview-page.tsx";
import { imagePreviewRoute } from "./preview/image-preview-route.ts";
import type { AiChatServices } from "./screen/ai-chat-bloc.ts";
import { AiChatScreen } from "./screen/ai-chat-screen.tsx";

export async function open({ registry, get, platform }: FeatureSurroundings): Promise<FeatureParts> {
  const { connectivity, files } = platform;
  const assistant = get(Assistant);
  const conversations = get(ConversationManagerV2);
  registry.registerLazySingleton(ChatAgent, () => {
    return new ChatAgent({ assistant, conversations, answers: get(CommandAnswers), connectivity, files });
  });
  const chatAgent = get(ChatAgent);
  await assistant.registerAgent(chatAgent);
  const services = chatServices(get);
  get(UserData).join("对话草稿", { cleanUserData: (userId) => void services.drafts.delete(userId) });
  const album = get(ImageSaverService);
  return {
    Tab: ({ tab }) => <AiChatScreen tab={tab} services={services} album={album} />,
    pages: [featurePage(imagePreviewRoute, ImagePreviewPage)],
  };
}

/** What the page of the conversation works with. */
export const chatServices = (get: GetService): AiChatServices => ({
  assistant: get(Assistant),
  conversations: get(ConversationManagerV2),
  chatAgent: get(ChatAgent),
  events: get(AppEventBusService),
  permissions: get(DevicePermissions),
  vibration: get(VibrateService),
  sounds: get(SystemSound),
  drafts: new Map(),
});
