import { useRef, type ReactNode } from "react";
import { Button, Heading } from "react-aria-components";
import { ModalRoute } from "../../../ui/dialogs/modal-route.tsx";
import { Icon } from "../../../ui/icons/icon.tsx";
import { useUi, type PageProps } from "../../../ui/pages/page-context.ts";
import { CyclingChoice } from "../../../ui/controls/cycling-choice.tsx";
import { DelayedFocusWrapper } from "../../../ui/pieces/delayed-focus-wrapper.tsx";
import { WholeWords } from "../../../ui/pieces/whole-words.tsx";
import { simplifyTransitName } from "../../routes/transit-line.ts";
import styles from "./line-choice.module.css";
import { useTapFeedback } from "../../routes/use-tap-feedback.ts";
import { boardLine, linesOf, type Ride } from "./ride-lines.ts";

type LineChoiceProps = {
  ride: Ride;
  selectedLine: number;
  onSelect: (index: number) => void;
  children: ReactNode;
};

/** With which of its lines one reads about a ride: swiped through on one node, or chosen from a list by those who tap. */
export function LineChoice({ ride, selectedLine, onSelect, children }: LineChoiceProps) {
  const { pages, announcer, platform } = useUi();
  const giveFeedback = useTapFeedback();
  const lines = linesOf(ride);
  const ask = async () => {
    giveFeedback();
    const names = lines.map(({ name, type }) => simplifyTransitName(name, type === "subway"));
    const question: LineQuestion = { names, selectedLine };
    const chosen = await pages.openDialog<LineQuestion, number>("PreviewLineSheet", LineSheet, question);
    if (chosen === undefined) return;
    giveFeedback();
    onSelect(chosen);
    // A screen reader comes back to the control, which says it.
    if (!platform.screenReader.isOn) announcer.announce(`已选择${names[chosen]}`);
  };
  return (
    <CyclingChoice
      label="线路，可切换其他线路"
      options={lines.map(boardLine)}
      selectedIndex={selectedLine}
      onSelect={onSelect}
      onPress={() => void ask()}
    >
      <span className={styles["chip"]}>
        <WholeWords>{children}</WholeWords> <Icon name="swap" size={18} />
      </span>
    </CyclingChoice>
  );
}

type LineQuestion = { readonly names: readonly string[]; readonly selectedLine: number };

function LineSheet({ args: { names, selectedLine }, close }: PageProps<LineQuestion, number>) {
  const title = useRef<HTMLHeadingElement>(null);
  return (
    <ModalRoute look="sheet" onClose={() => close()}>
      <DelayedFocusWrapper focus={title}>
        <Heading slot="title" ref={title} tabIndex={-1} className={styles["title"]!}>
          选择公交线路
        </Heading>
        <ul>
          {names.map((name, i) => (
            <li key={`${name} ${i}`}>
              <Button className={styles["line"]!} aria-current={i === selectedLine} onPress={() => close(i)}>
                {name}
                {i === selectedLine && <Icon name="check" />}
              </Button>
            </li>
          ))}
        </ul>
      </DelayedFocusWrapper>
    </ModalRoute>
  );
}
