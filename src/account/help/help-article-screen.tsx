import { translateKey } from "../../core/language/translations.ts";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import type { HelpArticle } from "./help-article-route.ts";
import styles from "./help-article-screen.module.css";

/** By this the help is known that is laid out in steps. */
const guideMark = '"拍照识别"功能有四种使用方式';

/** Titled, and in pieces: a screen reader goes from one to the next, and back to one that was missed. */
export function HelpArticleScreen({ args: { title, content } }: PageProps<HelpArticle>) {
  const lines = content.split("\n").filter((line) => line.trim() !== "");
  const isGuide = content.includes(guideMark);
  return (
    <ScreenFrame title={title} isTitleFirst>
      {lines.length > 0 && (
        <ul className={`${styles["lines"]} ${title === translateKey("A00152") ? styles["usage"] : ""}`}>
          {lines.map((line, index) => (
            <li key={index}>{isGuide && index > 0 ? <Step line={line.trim()} /> : line}</li>
          ))}
        </ul>
      )}
    </ScreenFrame>
  );
}

/** Its number stands beside the text. */
function Step({ line }: { line: string }) {
  const end = line.indexOf(".") + 1;
  return (
    <span className={styles["step"]}>
      <span>{line.slice(0, end)}</span> <span>{line.slice(end).trim()}</span>
    </span>
  );
}
