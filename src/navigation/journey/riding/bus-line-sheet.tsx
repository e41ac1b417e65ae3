import { useRef } from "react";
import { Button, Heading } from "react-aria-components";
import { ModalRoute } from "../../../ui/dialogs/modal-route.tsx";
import { Icon } from "../../../ui/icons/icon.tsx";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { DelayedFocusWrapper } from "../../../ui/pieces/delayed-focus-wrapper.tsx";
import styles from "./riding-view.module.css";

export type LineQuestion = { readonly lines: readonly string[]; readonly chosen: number };

/** All lines that serve a ride. Closed without a choice it has no result. */
export function BusLineSheet({ args, close }: PageProps<LineQuestion, number>) {
  const title = useRef<HTMLHeadingElement>(null);
  return (
    <ModalRoute look="sheet" closingLabel="关闭" onClose={() => close()}>
      <DelayedFocusWrapper focus={title}>
        <Heading slot="title" ref={title} tabIndex={-1} className={styles["sheetTitle"]!}>
          选择公交线路
        </Heading>
        <ul className={styles["lines"]}>
          {args.lines.map((line, i) => (
            <li key={`${line} ${i}`}>
              <Button className={styles["line"]!} aria-current={i === args.chosen} onPress={() => close(i)}>
                {line}
                {i === args.chosen && <Icon name="check" />}
              </Button>
            </li>
          ))}
        </ul>
      </DelayedFocusWrapper>
    </ModalRoute>
  );
}
