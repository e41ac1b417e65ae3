import styles from "./agreement-signing-screen.module.css";

/** Comes as plain text: a short line that is no sentence stands over what follows. */
const isHeading = (line: string) => line.length <= 30 && !/[。；：，、！？.;:,!?]$/.test(line);

/** In paragraphs under headings, by which a screen reader finds its way. */
export function AgreementText({ text }: { text: string }) {
  const lines = text.split(/\n+/).filter((line) => line.trim() !== "");
  return (
    <div className={styles["text"]}>
      {lines.map((line, at) => (isHeading(line) ? <h2 key={at}>{line}</h2> : <p key={at}>{line}</p>))}
    </div>
  );
}
