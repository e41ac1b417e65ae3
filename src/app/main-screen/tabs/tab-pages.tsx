import type { ComponentType } from "react";
import { SettingsScreen } from "../../../account/settings/settings-screen.tsx";
import { Assistant } from "../../../agents/assistant.ts";
import { ChatAgent } from "../../../chat/chat-agent.ts";
import { ConversationManagerV2 } from "../../../conversations/conversation-manager-v2.ts";
import { AiChatScreen } from "../../../chat/screen/ai-chat-screen.tsx";
import { ConfigManager } from "../../../core/configuration/config-manager.ts";
import type { ServiceRegistry } from "../../../core/service-registry.ts";
import type { TabPageComponent } from "../../../ui/tabs/tab-page.ts";
import { createRecognitionPage } from "./create-recognition-page.tsx";
import { NavigationPage } from "./navigation-page.tsx";
import type { NavigationTabPageProps } from "./navigation-tab-container.tsx";
import type { TabId } from "./tab-items.ts";

/** The page of each tab. */
export type TabPages = Readonly<Record<Exclude<TabId, "navigation">, TabPageComponent>> & {
  readonly navigation: ComponentType<NavigationTabPageProps>;
};

export function createTabPages(registry: ServiceRegistry): TabPages {
  const chatServices = {
    assistant: registry.resolve(Assistant),
    conversations: registry.resolve(ConversationManagerV2),
    chatAgent: registry.resolve(ChatAgent),
  };
  return {
    recognition: createRecognitionPage(registry),
    chat: ({ tab }) => <AiChatScreen tab={tab} services={chatServices} />,
    navigation: NavigationPage,
    settings: ({ tab }) => (
      <SettingsScreen tab={tab} config={registry.resolve(ConfigManager)} hasDebugPage={import.meta.env.DEV} />
    ),
  };
}
