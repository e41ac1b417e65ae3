import { serviceKey } from "../service-registry.ts";

/** The voice that speaks to the user outside any single feature. */
export interface UserSpeech {
  /**
   * What is fleeting belongs to its moment: once cut off, it isn't said again. What may be over before its turn comes is asked
   * for then, and left out.
   */
  speakText(text: string, isFleeting?: boolean, isStillTrue?: () => boolean): Promise<unknown> | void;
  /** Ends when everything has fallen silent, whoever was speaking. */
  stopAllSpeech(): Promise<void>;
  /** Each is asked before a text is said, and before the user speaks: takes back what waits to be told, to have it said first. */
  readonly openings?: Set<() => string | undefined>;
}

export const userSpeechKey = serviceKey<UserSpeech>("UserSpeech");
