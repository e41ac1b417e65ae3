import { ConversationManagerV2 } from "../conversations/conversation-manager-v2.ts";
import { AppInFront } from "../core/app-in-front.ts";
import { authStatesKey } from "../core/user/auth-states.ts";
import { httpClientKey } from "../core/cloud/http-client.ts";
import { AppEventBusService } from "../core/events/app-event-bus-service.ts";
import type { ServiceRegistry } from "../core/service-registry.ts";
import { UserData } from "../core/user/user-data.ts";
import { userSpeechKey } from "../core/user/user-speech.ts";
import { VoiceInputController } from "../speech/input/voice-input-controller.ts";
import { DeviceSpeechSynthesizerManager } from "../speech/output/device-speech-synthesizer-manager.ts";
import { CommandAnswers } from "./answers/command-answers.ts";
import { StreamedAnswers } from "./answers/streamed-answers.ts";
import { Assistant, sessionIdsKey } from "./assistant.ts";
import { UserAgent } from "./speaking/user-agent.ts";

export function registerAgentServices(registry: ServiceRegistry) {
  const { registerLazySingleton: one } = registry;
  one(UserAgent, (get) => {
    const synthesizer = get(DeviceSpeechSynthesizerManager).createSynthesizer();
    return new UserAgent(synthesizer, get(VoiceInputController), get(AppInFront));
  });
  one(userSpeechKey, (get) => get(UserAgent));
  one(StreamedAnswers, (get) => new StreamedAnswers(get(httpClientKey)));
  one(CommandAnswers, (get) => new CommandAnswers(get(Assistant), get(StreamedAnswers)));
  one(Assistant, (get) => {
    const assistant = new Assistant({
      userAgent: get(UserAgent),
      conversations: get(ConversationManagerV2),
      authStates: get(authStatesKey),
      session: get(sessionIdsKey),
      events: get(AppEventBusService),
    });
    get(UserData).join("助手", assistant);
    return assistant;
  });
}
