/** A view of the phone's own on the page. Its calls and events travel on the channel that bears its id. */
export type NativeView = { readonly id: number; readonly remove: () => void };

export interface NativeViews {
  /** Shows a view, such as a map, in the element. */
  show(type: string, parameters: unknown, element: HTMLElement): Promise<NativeView>;
}

/** Native side: makes views of one type. No id is ever used twice: what comes late for an old view reaches no new one. */
export type NativeViewMaker = (parameters: never, element: HTMLElement) => NativeView | Promise<NativeView>;

export class ProvidedViews implements NativeViews {
  private readonly makers = new Map<string, NativeViewMaker>();

  /** Returns the way to take the offer back. */
  provide(type: string, make: NativeViewMaker) {
    this.makers.set(type, make);
    return () => {
      if (this.makers.get(type) === make) this.makers.delete(type);
    };
  }

  async show(type: string, parameters: unknown, element: HTMLElement) {
    const make = this.makers.get(type);
    if (!make) throw new Error(`This phone has no view "${type}"`);
    return make(parameters as never, element);
  }
}
