import type { TextKey } from "../../core/language/translations.ts";
import { pageRoute } from "../../core/page-route.ts";

/** A question that fills the screen, before something that can't be undone. */
export type Confirmation = {
  readonly titleKey: TextKey;
  readonly confirmKey: TextKey;
  /** "取消", unless it says otherwise. */
  readonly cancelKey?: TextKey;
  /** Runs once the user has confirmed. The page closes when it has ended; after a failure it can be confirmed again. */
  readonly onConfirm: () => Promise<void>;
  /** What is said of a failure. */
  readonly failureText?: (error: unknown) => string;
};

/** True when the user has confirmed, and what they wanted is done. */
export const confirmRoute = pageRoute<Confirmation, boolean>("/confirm");
