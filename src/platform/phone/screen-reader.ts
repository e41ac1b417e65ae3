/** Whether somebody moves through the app with a screen reader. A web page can't find out: the host tells it. */
export interface ScreenReader {
  readonly isOn: boolean;
  onChange(listener: (isOn: boolean) => void): () => void;
}
