import { Heading } from "react-aria-components";
import { ModalRoute } from "../../../ui/dialogs/modal-route.tsx";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import type { PageStack } from "../../../ui/pages/page-stack.ts";
import { OptionList } from "./option-list.tsx";
import styles from "./option-sheet.module.css";
import type { Option } from "./option.ts";

type Question<T extends string> = {
  title: string;
  options: readonly Option<T>[];
  selected: T | undefined;
  /** Ends before the sheet does: what the screen reader then stands on already says the new choice. */
  store?: (chosen: T) => Promise<void>;
};

/** Lets the user choose; `undefined` when they leave it. */
export function chooseOption<T extends string>(pages: PageStack, question: Question<T>) {
  return pages.openDialog<Question<T>, T>("OptionSheet", OptionSheet, question);
}

function OptionSheet<T extends string>({ args, close }: PageProps<Question<T>, T>) {
  const { title, options, selected, store } = args;
  const choose = async (chosen: T) => {
    await store?.(chosen);
    close(chosen);
  };
  return (
    <ModalRoute look="sheet" onClose={() => close()}>
      <Heading slot="title" className={styles["title"]!}>
        {title}
      </Heading>
      <OptionList label={title} options={options} selected={selected} onChoose={(chosen) => void choose(chosen)} />
    </ModalRoute>
  );
}
