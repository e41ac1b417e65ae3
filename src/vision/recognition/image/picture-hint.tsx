import { translateKey, type TextKey } from "../../../core/language/translations.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import styles from "./picture-hint.module.css";

/** What can be done with the picture, for those who see it. */
export function PictureHint({ textKey }: { textKey: TextKey }) {
  const { assets } = useUi().platform;
  return (
    <div className={styles["hint"]} aria-hidden="true">
      <img src={assets.url("assets/image/micnew.png")} alt="" />
      {translateKey(textKey)}
    </div>
  );
}
