import { CommandAnswers } from "../agents/answers/command-answers.ts";
import { Assistant } from "../agents/assistant.ts";
import { ConversationManagerV2 } from "../conversations/conversation-manager-v2.ts";
import { ImageSaverService } from "../conversations/photos/image-saver-service.ts";
import { featurePage, type FeatureParts, type FeatureSurroundings } from "../ui/modules/feature-module.ts";
import { ChatAgent } from "./chat-agent.ts";
import { ImagePreviewPage } from "./preview/image-preview-page.tsx";
import { imagePreviewRoute } from "./preview/image-preview-route.ts";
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
  const services = { assistant, conversations, chatAgent, drafts: new Map<string, string>() };
  const album = get(ImageSaverService);
  return {
    Tab: ({ tab }) => <AiChatScreen tab={tab} services={services} album={album} />,
    pages: [featurePage(imagePreviewRoute, ImagePreviewPage)],
  };
}
