import { onTestFinished } from "vitest";
import { Assistant } from "../../agents/assistant.ts";
import { UserAgent } from "../../agents/speaking/user-agent.ts";
import { ChatAgent } from "../../chat/chat-agent.ts";
import { ConversationManagerV2 } from "../../conversations/conversation-manager-v2.ts";
import { joinResultTexts } from "../../conversations/messages/chat-message.ts";
import { AiChatBloc } from "../../chat/screen/ai-chat-bloc.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { SystemSound } from "../../speech/sounds/system-sound.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { DevicePermissions } from "../../ui/permissions/device-permissions.ts";
import { startTestApp, until } from "../test-app.ts";
import { openTestTab } from "../test-tab.ts";

/** The whole app behind the chat page, on a phone whose user is signed in. */
export async function openChat() {
  const app = await startTestApp();
  const { phone, get } = app;
  const services = {
    assistant: get(Assistant),
    conversations: get(ConversationManagerV2),
    chatAgent: get(ChatAgent),
    events: get(AppEventBusService),
    permissions: get(DevicePermissions),
    vibration: get(VibrateService),
    sounds: get(SystemSound),
    drafts: new Map<string, string>(),
  };
  const { pages, surroundings, shown } = openTestTab(app);
  const openBloc = () => new AiChatBloc(services, surroundings);
  const bloc = openBloc();
  bloc.open();
  onTestFinished(() => bloc.close());
  const log = (text: string) => phone.log.some((line) => line.includes(text));
  const show = async (isVisible = true) => {
    shown.set(isVisible);
    bloc.add({ type: "PageVisibilityChanged", ...(isVisible ? { isVisible } : { isVisible, hiddenBy: "tab" }) });
    await until(() => log("初始消息加载完成"));
  };
  await show();
  return {
    ...app,
    ...services,
    bloc,
    openBloc,
    pages,
    show,
    texts: () => bloc.state.messages.map(joinResultTexts),
    addFault: (fault: object) => app.addFault("v1/chat", fault),
    ask: (text: string) => bloc.add({ type: "SendTextMessage", text }),
    /** Ends when the question that has just been asked is through. */
    answered: async () => {
      const isAtWork = () => services.chatAgent.runningCommands.length > 0;
      await until(isAtWork);
      await until(() => !isAtWork());
    },
  };
}
export type Chat = Awaited<ReturnType<typeof openChat>>;

export const quickAnswer = { stream: { pieces: ["您问的是：", "还有呢。"], pause: 5 } };

const nothing = () => {};
/** The microphone hears the user, and so the app falls silent. */
export const speakTo = (userAgent: UserAgent) =>
  userAgent.startListening({
    onVoiceInputStateChanged: nothing,
    onRecognitionStarted: nothing,
    onRecognizedText: nothing,
    onRecognitionCompleted: nothing,
    onVoiceInputError: nothing,
  });
