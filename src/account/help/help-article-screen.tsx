import type { PageProps } from "../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import type { HelpArticle } from "./help-article-route.ts";
import styles from "./help-article-screen.module.css";

/** Titled, and in pieces: a screen reader goes from one to the next, and back to one that was missed. */
export function HelpArticleScreen({ args: { title, content } }: PageProps<HelpArticle>) {
  const lines = content.split("\n").filter((line) => line.trim() !== "");
  return (
    <ScreenFrame title={title} isTitleFirst>
      <ul className={styles["lines"]}>
        {lines.map((line, index) => (
          <li key={index}>{line}</li>
        ))}
      </ul>
    </ScreenFrame>
  );
}
