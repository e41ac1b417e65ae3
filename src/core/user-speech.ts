import { serviceKey } from "./service-registry.ts";

/** The voice that speaks to the user outside any single feature. */
export interface UserSpeech {
  speakText(text: string): Promise<unknown> | void;
  /** Ends when everything has fallen silent, whoever was speaking. */
  stopAllSpeech(): Promise<void>;
}

export const userSpeechKey = serviceKey<UserSpeech>("UserSpeech");
