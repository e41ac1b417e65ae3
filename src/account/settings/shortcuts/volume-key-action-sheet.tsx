import { Heading } from "react-aria-components";
import { volumeKeyActions, type VolumeKeyActionSetting } from "../../../core/configuration/shortcut-config.ts";
import { translateKey } from "../../../core/language/translations.ts";
import { ModalRoute } from "../../../ui/dialogs/modal-route.tsx";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import type { PageStack } from "../../../ui/pages/page-stack.ts";
import { OptionList } from "./option-list.tsx";
import styles from "./volume-key-action-sheet.module.css";

type Choice = { current: VolumeKeyActionSetting };

/** Lets the user choose what a key does; `undefined` when they leave it. */
export function chooseVolumeKeyAction(pages: PageStack, current: VolumeKeyActionSetting) {
  return pages.openDialog<Choice, VolumeKeyActionSetting>("VolumeKeyActionSheet", VolumeKeyActionSheet, { current });
}

function VolumeKeyActionSheet({ args, close }: PageProps<Choice, VolumeKeyActionSetting>) {
  const title = translateKey("A00238");
  return (
    <ModalRoute look="sheet" onClose={() => close()}>
      <Heading slot="title" className={styles["title"]!}>
        {title}
      </Heading>
      <OptionList label={title} options={volumeKeyActions} selected={args.current} onChoose={close} />
    </ModalRoute>
  );
}
