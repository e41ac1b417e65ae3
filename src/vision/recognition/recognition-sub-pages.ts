import { print } from "../../core/print.ts";
import { appRouteTarget, type AppRouteTarget } from "../../core/routes/app-route-target.ts";
import { translateKey } from "../../core/language/translations.ts";
import { TabLink } from "../../ui/tabs/tab-link.ts";
import type { TabPageComponent } from "../../ui/tabs/tab-page.ts";
import type { RecognitionBloc, RecognitionState } from "./recognition-bloc.ts";
import { findTypeInfo, printRecognitionType, recognitionTypeInfos, type RecognitionType } from "./recognition-type.ts";

/** A page of the recognition tab. It is told of its visibility and locks the tab as the page of a tab does. */
export type RecognitionSubPage = { readonly type: RecognitionType; readonly Page: TabPageComponent };

/** Tells the pages of the recognition tab when they are shown and hidden, and brings routes to them. */
export class RecognitionSubPages {
  readonly links: ReadonlyMap<RecognitionType, TabLink>;
  private isTabVisible = false;
  private isHelpOpen = false;
  /** The page that knows itself shown. */
  private shownType: RecognitionType | undefined;
  /** What is wanted of a page that is not shown yet. */
  private waiting: { readonly type: RecognitionType; readonly target: AppRouteTarget } | undefined;
  private stopFollowing = () => {};

  constructor(
    private readonly bloc: RecognitionBloc,
    pages: readonly RecognitionSubPage[],
  ) {
    const tab = {
      lock: (source: string) => bloc.add({ type: "LockSubPageSwitch", source }),
      unlock: (source: string) => bloc.add({ type: "UnlockSubPageSwitch", source }),
      ready: () => {},
    };
    this.links = new Map(pages.map(({ type }) => [type, new TabLink(tab)]));
  }

  open() {
    this.stopFollowing = this.bloc.subscribe((state) => this.follow(state));
  }

  close() {
    this.stopFollowing();
  }

  tabVisibilityChanged(isVisible: boolean) {
    print(() => `RecognitionScreen: 页面可见性变化: ${isVisible}`);
    // Said once more when the app is back in the foreground.
    const isBack = isVisible && this.shownType !== undefined;
    this.isTabVisible = isVisible;
    this.bloc.add({ type: "PageVisibilityChanged", isVisible });
    this.tell();
    if (isBack) this.links.get(this.bloc.state.type)?.setVisible(true);
  }

  /** What lies under the help is hidden as behind another tab. */
  helpChanged(isHelpOpen: boolean) {
    this.isHelpOpen = isHelpOpen;
    this.tell();
  }

  /** Answers what to tell the user when the page can't be shown. */
  openRoute({ segments: [segment], actionId, params }: AppRouteTarget): string | undefined {
    if (segment === undefined) {
      print("RecognitionScreen: handleRoute 收到空 segments，忽略");
      return undefined;
    }
    const type = recognitionTypeInfos.find((info) => info.type === segment)?.type;
    if (!type) {
      print(() => `RecognitionScreen: 未知子页面 segment: ${segment}`);
      return undefined;
    }
    if (!this.links.has(type)) return `${translateKey(findTypeInfo(type).titleKey)}还没有完成，现在可以拍照识别`;
    print(() => `RecognitionScreen: handleRoute 切换到 ${printRecognitionType(type)}`);
    this.bloc.add({ type: "SwitchRecognitionType", target: type, fromRoute: true });
    if (this.bloc.state.type !== type) return translateKey("A00166");
    if (actionId !== undefined) this.waiting = { type, target: appRouteTarget([], actionId, params) };
    this.tell();
    return undefined;
  }

  private follow({ type }: RecognitionState) {
    if (type !== this.shownType) this.tell();
  }

  private tell() {
    const { type } = this.bloc.state;
    const isShown = this.isTabVisible && !this.isHelpOpen;
    if (!isShown || this.shownType !== type) this.hide();
    if (!isShown) return;
    const link = this.links.get(type);
    if (this.shownType === undefined) link?.setVisible(true);
    this.shownType = type;
    const { waiting } = this;
    this.waiting = undefined;
    if (waiting?.type === type) link?.whenStanding((page) => void page.openRoute?.(waiting.target));
  }

  private hide() {
    if (this.shownType !== undefined) this.links.get(this.shownType)?.setVisible(false);
    this.shownType = undefined;
  }
}
