/** Draws a view of its type into the element and returns the way to take it out again. */
export type NativeViewMaker = (id: number, parameters: never, element: HTMLElement) => () => void;

export interface Views {
  /** Shows a view of the phone's own, such as a map. Its calls and events travel on the channel that bears its id. */
  show(type: string, parameters: unknown, element: HTMLElement): { readonly id: number; readonly remove: () => void };
}

export class NativeViews implements Views {
  private readonly makers = new Map<string, NativeViewMaker>();
  /** Ids are never used twice: what comes late for an old view reaches no new one. */
  private lastId = 0;

  /** Native side: draws views of this type. */
  provide(type: string, make: NativeViewMaker) {
    this.makers.set(type, make);
  }

  show(type: string, parameters: unknown, element: HTMLElement) {
    const make = this.makers.get(type);
    if (!make) throw new Error(`This phone has no view "${type}"`);
    const id = ++this.lastId;
    let remove: (() => void) | undefined = make(id, parameters as never, element);
    return {
      id,
      remove: () => {
        const end = remove;
        remove = undefined;
        end?.();
      },
    };
  }
}
