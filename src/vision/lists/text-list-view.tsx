import { memo, useRef, type Ref } from "react";
import { Button } from "react-aria-components";
import { translateKey } from "../../core/language/translations.ts";
import { useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useShown } from "../../ui/behaviours/use-shown.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { useUi, type PageProps } from "../../ui/pages/page-context.ts";
import { emptyText, TextListBloc, type TextListServices } from "./text-list-bloc.ts";
import type { TextListKind } from "./text-list-kind.ts";
import type { TextListArgs } from "./text-list-route.ts";
import styles from "./text-list-view.module.css";

type TextListViewProps = PageProps<TextListArgs> & { kind: TextListKind; services: TextListServices };

/** The lines come first for the screen reader, which begins on them; what can be done with them follows. */
export function TextListView({ args, close, kind, services }: TextListViewProps) {
  const { announcer, platform } = useUi();
  const shown = useShown();
  const bloc = useBloc(() => new TextListBloc(kind, args, services, { shown, announcer, platform }));
  const { entries, isPlaying, hideSymbols } = useBlocState(bloc);
  const firstLine = useRef<HTMLElement>(null);
  useAccessibilityFocus(firstLine);
  const image = (name: string) => <img src={platform.assets.url(`assets/image/${name}.png`)} alt="" />;
  return (
    <div className={styles["page"]}>
      <main className={styles["content"]}>
        {entries.length > 0 ? (
          <Lines entries={entries} firstLine={firstLine} />
        ) : (
          <p ref={firstLine as Ref<HTMLParagraphElement>} className={styles["nothing"]} tabIndex={-1}>
            {emptyText}
          </p>
        )}
      </main>
      {kind.hasSymbolFilter && (
        <footer className={styles["filter"]}>
          <input
            type="checkbox"
            className={styles["control"]}
            aria-label={translateKey("A00208")}
            checked={hideSymbols}
            onChange={(event) => bloc.add({ type: "HideSymbolsChanged", hideSymbols: event.target.checked })}
          />
          <span className={styles["box"]} aria-hidden="true">
            <Icon name="check" size={28} />
          </span>
          <span aria-hidden="true">{translateKey("A00208")}</span>
        </footer>
      )}
      <header className={styles["bar"]}>
        <Button className={styles["tool"]!} aria-label={translateKey("A00019")} onPress={() => close()}>
          <Icon name="back" size={28} />
        </Button>
        <h1 tabIndex={-1}>{args.title}</h1>
        <Button
          className={styles["tool"]!}
          aria-label={translateKey(isPlaying ? "A00050" : "A00051")}
          onPress={() => bloc.add({ type: "ReadingToggled" })}
        >
          <Icon name={isPlaying ? "stop" : "volume"} size={28} />
        </Button>
        <Button
          className={styles["tool"]!}
          aria-label={translateKey("A00052")}
          onPress={() => bloc.add({ type: "CopyRequested" })}
        >
          {image("copy")}
        </Button>
        {args.imagePath !== undefined && (
          <Button className={styles["tool"]!} aria-label="下载图片" onPress={() => bloc.add({ type: "SaveRequested" })}>
            {image("download")}
          </Button>
        )}
      </header>
    </div>
  );
}

type LinesProps = { entries: readonly string[]; firstLine: Ref<HTMLElement> };

const Lines = memo(function Lines({ entries, firstLine }: LinesProps) {
  const first = entries.findIndex((entry) => entry.trim() !== "");
  return (
    <ul className={styles["lines"]}>
      {entries.map((entry, at) => (
        <li
          key={at}
          ref={at === first ? (firstLine as Ref<HTMLLIElement>) : undefined}
          tabIndex={at === first ? -1 : undefined}
          aria-hidden={entry.trim() === "" || undefined}
        >
          {entry}
        </li>
      ))}
    </ul>
  );
});
