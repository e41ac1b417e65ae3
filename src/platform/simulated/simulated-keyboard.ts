import styles from "./simulated-keyboard.module.css";

const isTextField = (element: Element | null) =>
  element?.matches("textarea, input:not([type=range], [type=checkbox], [type=radio], [type=file])") ?? false;

const height = "34vh";

/** A keyboard on the screen. It comes when a text field gets the focus or is touched, and lies over the page until that ends. */
export class SimulatedKeyboard {
  private readonly keys = document.createElement("div");
  private isWanted = false;

  constructor(private readonly changed: () => void) {
    this.keys.className = styles["keyboard"]!;
    this.keys.style.height = height;
    this.keys.ariaHidden = "true";
    this.keys.textContent = "⌄ 收起键盘";
    // A touch on the keys takes the focus from nobody.
    this.keys.addEventListener("pointerdown", (event) => event.preventDefault());
    this.keys.addEventListener("mousedown", (event) => event.preventDefault());
    this.keys.addEventListener("click", () => this.close());
    document.addEventListener("focusin", ({ target }) => this.raise(isTextField(target as Element)));
    document.addEventListener("focusout", ({ relatedTarget }) => relatedTarget || this.raise(false));
    document.addEventListener("click", ({ target }) => isTextField(target as Element) && this.raise(true));
  }

  /** In CSS pixels. */
  get height() {
    return this.keys.isConnected ? this.keys.offsetHeight : 0;
  }

  /** Whether the phone has one: who types on the desk needs none. */
  set isOn(isOn: boolean) {
    this.isWanted = isOn;
    this.raise(isOn && isTextField(document.activeElement));
  }

  /** By the user's own hand: the text field keeps the focus. */
  close = () => this.raise(false);

  private raise(isUp: boolean) {
    const isShown = isUp && this.isWanted;
    if (isShown === this.keys.isConnected) return;
    if (isShown) document.body.append(this.keys);
    else this.keys.remove();
    if (isShown) document.documentElement.style.setProperty("--keyboard", height);
    else document.documentElement.style.removeProperty("--keyboard");
    this.changed();
  }
}
