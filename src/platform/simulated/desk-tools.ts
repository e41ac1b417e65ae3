import type { LatLng } from "../map/engine/geometry.ts";

/** What the app lets the desk do beyond what a phone's own keys and sensors can. The app hands it to the phone. */
export interface DeskTools {
  readonly speech: SpeechTools;
  /** What the guidance would tell of a way, at the places where it does. */
  tellsOfWay(origin: LatLng, destination: LatLng): Promise<readonly (LatLng & { readonly title: string })[]>;
  /** Where the app believes the phone to be and to point, line by line. */
  position(): string;
  openDebugPage(): void;
  /** A sentence of each kind that a walk or a ride tells, with its vibration. */
  readonly guidance: readonly { readonly name: string; start(): void }[];
  /** Follows the sheet or card in the live picture until it is closed. */
  openDocuments(isCard: boolean): DocumentTools;
}

export interface DocumentTools {
  /** The outline, corner by corner around the sheet, in parts of the picture; and what the app would say now. */
  state(): { readonly corners: readonly { readonly x: number; readonly y: number }[]; readonly hint: string };
  /** Takes a photo and cuts the sheet out of it. Nothing when there was none, or no camera. */
  takePage(): Promise<Blob | undefined>;
  close(): void;
}

export type DeskUtterance = { text: string; priority: string; channel: string; channelBehavior: string };

export interface SpeechTools {
  readonly priorities: readonly string[];
  readonly channelBehaviors: readonly string[];
  /** Answers when the utterance has ended: whether it was interrupted. */
  say(utterance: DeskUtterance): Promise<boolean>;
  stopAll(): void;
  /** Sounds and vibrations by name. Starting one answers the way to stop it, where it can be stopped. */
  readonly cues: readonly { name: string; start: () => void | (() => void) }[];
}
