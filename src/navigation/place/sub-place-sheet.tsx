import { useRef } from "react";
import { Heading } from "react-aria-components";
import type { PoiResult, SubPoi } from "../../positioning/map-sdk/poi-result.ts";
import { ModalRoute } from "../../ui/dialogs/modal-route.tsx";
import { Icon } from "../../ui/icons/icon.tsx";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { DelayedFocusWrapper } from "../../ui/pieces/delayed-focus-wrapper.tsx";
import { FocusHighlightRow } from "../../ui/controls/focus-highlight-row.tsx";
import { subPlaceName } from "./sub-place-order.ts";
import styles from "./sub-place-sheet.module.css";

export type SubPlaceChoice = {
  readonly main: PoiResult;
  /** In the order in which they are offered. */
  readonly subPois: readonly SubPoi[];
  readonly nearest: SubPoi | undefined;
};

/** Asks which entrance of a place the user wants. Closed without a choice it has no result. */
export function SubPlaceSheet({ args, close }: PageProps<SubPlaceChoice, SubPoi>) {
  const { main, subPois, nearest } = args;
  const title = useRef<HTMLHeadingElement>(null);
  return (
    <ModalRoute look="sheet" onClose={() => close()}>
      <DelayedFocusWrapper focus={title}>
        <Heading slot="title" ref={title} tabIndex={-1} className={styles["title"]!}>
          请选择你要去的具体地点
        </Heading>
        <p className={styles["place"]}>{main.name}</p>
        <ul>
          {subPois.map((part) => (
            <li key={`${part.id} ${part.name}`}>
              <FocusHighlightRow
                label={subPlaceName(part) + (part === nearest ? "，距离最近" : "")}
                onPress={() => close(part)}
              >
                <Icon name="location" />
                <span className={styles["name"]}>{subPlaceName(part)}</span>
                {part === nearest && <span className={styles["badge"]}>距离最近</span>}
              </FocusHighlightRow>
            </li>
          ))}
        </ul>
      </DelayedFocusWrapper>
    </ModalRoute>
  );
}
