import type { Announcer } from "../../core/announcer.ts";
import styles from "./snack-bar.module.css";

type SnackBarSettings = { /** In milliseconds. */ duration?: number; isFailure?: boolean };

let hideCurrent = () => {};

/** A short message at the bottom of the screen, said once. A new one takes the place of the last. */
export function showSnackBar(
  announcer: Announcer,
  text: string,
  { duration = 4000, isFailure = false }: SnackBarSettings = {},
) {
  hideCurrent();
  const bar = document.createElement("div");
  bar.className = `${styles["bar"]} ${isFailure ? styles["failure"] : ""}`;
  bar.textContent = text;
  bar.ariaHidden = "true"; // the announcer says it
  document.body.append(bar);
  announcer.announce(text);
  const timer = setTimeout(() => hideCurrent(), duration);
  hideCurrent = () => {
    clearTimeout(timer);
    bar.remove();
  };
}
