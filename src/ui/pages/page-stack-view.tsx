import { useEffect, useRef, useSyncExternalStore, type ComponentType } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useDoubleBackExit } from "../behaviours/use-double-back-exit.ts";
import { ShownProvider } from "../behaviours/use-shown.ts";
import { PageProvider, useUi, type PageProps } from "./page-context.ts";
import { PageFailure, PageFailureBoundary } from "./page-failure.tsx";
import styles from "./page-stack-view.module.css";
import type { StackEntry } from "./page-stack.ts";

/** Every page of the app by the name of its route. */
export type PageTable = Readonly<Record<string, ComponentType<PageProps<never, unknown>>>>;

/** Draws the stack. A covered page stays alive, and out of the screen reader's reach. */
export function PageStackView({ table }: { table: PageTable }) {
  const { pages, platform } = useUi();
  const entries = useSyncExternalStore(pages.subscribe, () => pages.entries);
  useEffect(() => platform.system.onBack(pages.back), [pages, platform]);
  useEffect(() => {
    const follow = () =>
      platform.system.setWayBack(pages.entries.filter(({ phase }) => phase !== "leaving").length - 1);
    follow();
    // Heard within the press that opens a page, not only when it is drawn.
    return pages.subscribe(follow);
  }, [pages, platform]);

  const { topPage } = pages;
  const hidesOthers = topPage.phase === "standing" && !entries.some(({ phase }) => phase === "leaving");
  return entries.map((entry) => {
    if (entry.kind === "dialog") return <StackDialog key={entry.id} entry={entry} />;
    const Page = Object.hasOwn(table, entry.name) ? table[entry.name]! : UnknownPage;
    return (
      <StackPage
        key={entry.id}
        entry={entry}
        Page={Page}
        isFirst={entry === entries[0]}
        isCovered={entry !== topPage}
        isHidden={hidesOthers && entry !== topPage}
      />
    );
  });
}

function UnknownPage() {
  return <PageFailure text="这个页面不存在。" />;
}

type StackPageProps = {
  entry: StackEntry;
  Page: ComponentType<PageProps<never, unknown>>;
  isFirst: boolean;
  isCovered: boolean;
  isHidden: boolean;
};

function StackPage({ entry, Page, isFirst, isCovered, isHidden }: StackPageProps) {
  const { pages } = useUi();
  const element = useRef<HTMLDivElement>(null);
  useFocusKept(element, isCovered);
  const isAnimated = entry.phase !== "standing";
  const animationEnded = () => {
    // On a slow phone the end of the entrance may come after the page already stands.
    if (entry.phase === "entering") pages.entered(entry.id);
    else if (entry.phase === "leaving") pages.left(entry.id);
  };
  useEffect(() => {
    if (!isAnimated) return;
    // An animation that never runs (a hidden tab, animations switched off) must not hold the page back.
    const timer = setTimeout(animationEnded, 400);
    return () => clearTimeout(timer);
  }, [entry.phase]);
  return (
    <div
      ref={element}
      className={styles["page"]}
      data-phase={entry.phase}
      data-page={entry.name}
      data-hidden={isHidden || undefined}
      inert={isCovered}
      onAnimationEnd={(event) => event.target === element.current && animationEnded()}
    >
      <PageProvider value={entry}>
        <ShownProvider value={entry.shown}>
          {isFirst && <BackLeavesApp />}
          <PageFailureBoundary>
            <Page args={entry.args as never} close={(result) => pages.close(entry.id, result)} />
          </PageFailureBoundary>
        </ShownProvider>
      </PageProvider>
    </div>
  );
}

/** Nothing lies under the first page. It stands before that page, whose own ways with the back key come first. */
function BackLeavesApp() {
  useDoubleBackExit();
  return null;
}

function StackDialog({ entry }: { entry: StackEntry }) {
  const { pages } = useUi();
  useEffect(() => {
    if (entry.phase === "entering") pages.entered(entry.id);
    else if (entry.phase === "leaving") pages.left(entry.id);
  }, [entry.phase, entry.id, pages]);
  if (entry.phase === "leaving" || !entry.Component) return null;
  const Dialog = entry.Component as ComponentType<PageProps<unknown, unknown>>;
  const close = (result?: unknown) => pages.close(entry.id, result);
  return (
    <PageProvider value={entry}>
      <ShownProvider value={entry.shown}>
        <PageFailureBoundary instead={<BrokenDialog close={close} />}>
          <Dialog args={entry.args} close={close} />
        </PageFailureBoundary>
      </ShownProvider>
    </PageProvider>
  );
}

/** What it was to ask stays unanswered, and its user hears that something went wrong. */
function BrokenDialog({ close }: { close: () => void }) {
  const { announcer } = useUi();
  useEffect(() => {
    announcer.announce(translateKey("A00130"));
    close();
  }, []);
  return null;
}

/** Puts the focus back where it was when the page over this one has gone, or else on the title. */
function useFocusKept(element: React.RefObject<HTMLElement | null>, isCovered: boolean) {
  const kept = useRef<HTMLElement>(null);
  useEffect(() => {
    const remember = (event: FocusEvent) => void (kept.current = event.target as HTMLElement);
    const page = element.current;
    page?.addEventListener("focusin", remember);
    return () => page?.removeEventListener("focusin", remember);
  }, [element]);
  const wasCovered = useRef(false);
  useEffect(() => {
    if (wasCovered.current && !isCovered) {
      // Meanwhile its tab may have gone behind another.
      const isInReach = kept.current?.isConnected && !kept.current.closest("[inert]");
      const next = isInReach ? kept.current : titleOf(element.current);
      next?.focus({ preventScroll: true });
    }
    wasCovered.current = isCovered;
  }, [isCovered]);
}

/** The title on which the screen reader may begin: not that of a tab that lies behind. */
const titleOf = (page: HTMLElement | null) =>
  [...(page?.querySelectorAll<HTMLElement>("h1[tabindex]") ?? [])].find((title) => !title.closest("[inert]"));
