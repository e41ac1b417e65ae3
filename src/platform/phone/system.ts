import type { SystemQuestions } from "./system-questions.ts";

export type LifecycleState = "resumed" | "inactive" | "hidden" | "paused" | "detached";

/** The device's own ways with an app: life, screen, keyboard, back. */
export interface System {
  /** Everything that the system asks over the app goes through here. */
  readonly questions: SystemQuestions;
  readonly lifecycleState: LifecycleState;
  onLifecycleChange(listener: (state: LifecycleState) => void): () => void;
  /** The part of the screen that the keyboard covers, in physical pixels. */
  readonly window: { bottomInset: number; devicePixelRatio: number };
  onWindowChange(listener: () => void): () => void;
  hideKeyboard(): void;
  setPortraitOrientation(): Promise<void>;
  /** The phone's back button or gesture. The newest listener gets it. */
  onBack(listener: () => void): () => void;
  /** How many times "back" leads from one page of the app to another before it would leave the app. */
  setWayBack(pages: number): void;
  exit(): Promise<void>;
  languageCode(): string;
  /** What the person has set for all texts; 1 is normal. */
  textScale(): number;
  onTextScaleChange(listener: () => void): () => void;
  keepScreenOn(on: boolean): Promise<void>;
  /** The phone's own bars above and below the app. */
  showBars(on: boolean): Promise<void>;
}
