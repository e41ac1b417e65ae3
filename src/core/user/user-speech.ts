import { serviceKey } from "../service-registry.ts";

/** The voice that speaks to the user outside any single feature. */
export interface UserSpeech {
  /** What is fleeting belongs to its moment: once cut off, it isn't said again. */
  speakText(text: string, isFleeting?: boolean): Promise<unknown> | void;
  /** Ends when everything has fallen silent, whoever was speaking. */
  stopAllSpeech(): Promise<void>;
  /** Each is asked before a text is said, and before the user speaks: takes back what waits to be told, to have it said first. */
  readonly openings?: Set<() => string | undefined>;
}

export const userSpeechKey = serviceKey<UserSpeech>("UserSpeech");
