import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { WholeWords } from "../../ui/pieces/whole-words.tsx";
import type { ChoicePage } from "./choice-pages.ts";
import { SettingsChoiceList } from "./rows/settings-choice-list.tsx";
import styles from "./rows/settings-rows.module.css";
import type { EditedSettings } from "./use-navigation-settings.ts";

/** Picks one value from a list. The page stays open: the user leaves it when they like what they hear. */
export function ChoiceSettingsScreen({ settings, change, page }: EditedSettings & { page: ChoicePage }) {
  const { title, note, field, choices } = page;
  return (
    <ScreenFrame title={title}>
      {note && (
        <p className={styles["note"]}>
          <WholeWords>{note}</WholeWords>
        </p>
      )}
      <SettingsChoiceList
        label={title}
        choices={choices}
        selected={settings[field]}
        onChoose={(value) => void change({ [field]: value })}
      />
    </ScreenFrame>
  );
}
