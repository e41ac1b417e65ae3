/** Says a text through the screen reader. Without one nothing is heard. */
export interface Announcer {
  announce(text: string): void;
}
