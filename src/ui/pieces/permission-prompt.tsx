import { translateKey } from "../../core/language/translations.ts";
import { useRef } from "react";
import { useAppSettings } from "../behaviours/use-app-settings.ts";
import { useFocusRescue } from "../behaviours/use-focus-rescue.ts";
import type { PermissionType } from "../permissions/permission-catalogue.ts";
import { useIsShown } from "../behaviours/use-shown.ts";
import styles from "./permission-prompt.module.css";
import { PushButton } from "../controls/push-button.tsx";

type PermissionPromptProps = {
  /** The permission's name as the user knows it. */
  permission: string;
  /** What it is needed for. */
  action: string;
  /** What is asked for where the settings can't be opened. */
  types: readonly PermissionType[];
};

/** Stands in the place of a screen that can't run without a permission. */
export function PermissionPrompt({ permission, action, types }: PermissionPromptProps) {
  const openSettings = useAppSettings(types);
  const isShown = useIsShown();
  const settings = useRef<HTMLButtonElement>(null);
  useFocusRescue(settings, isShown ? "refused" : undefined, 1000);
  return (
    <div className={styles["prompt"]}>
      <p>{translateKey("A00211", { permission, action })}</p>
      <PushButton ref={settings} look="link" onPress={openSettings}>
        去设置
      </PushButton>
    </div>
  );
}
