import { useRef } from "react";
import { Button } from "react-aria-components";
import { translateKey } from "../../core/language/translations.ts";
import { useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import type { PageProps } from "../../ui/pages/page-context.ts";
import type { HelpArticle } from "./help-article-route.ts";
import styles from "./help-article-screen.module.css";

/** One text to listen to. It comes before the title and the way back, though it stands below them. */
export function HelpArticleScreen({ args: { title, content }, close }: PageProps<HelpArticle>) {
  const text = useRef<HTMLParagraphElement>(null);
  useAccessibilityFocus(text);
  return (
    <main className={styles["page"]}>
      <p ref={text} tabIndex={-1}>
        {content}
      </p>
      <header>
        <h1>{title}</h1>
        <Button aria-label={translateKey("A00019")} onPress={() => close()}>
          <Icon name="back" size={28} />
        </Button>
      </header>
    </main>
  );
}
