/** What a page is opened by: its name, the arguments it takes and the result it closes with. */
export type PageRoute<Args = undefined, Result = void> = {
  readonly name: string;
  readonly types?: { args: Args; result: Result };
};

/** Declares a page's route. The page itself stands in the app's table of pages under the same name. */
export function pageRoute<Args = undefined, Result = void>(name: string): PageRoute<Args, Result> {
  return { name };
}

/** Opens pages from code. The result is `undefined` when the page was left without one. */
export interface PageOpener {
  open<Args, Result>(
    route: PageRoute<Args, Result>,
    ...args: Args extends undefined ? [] : [Args]
  ): Promise<Result | undefined>;
  /** Closes every page but the first. */
  popToFirst(): void;
}
