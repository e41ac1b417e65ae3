import { useState } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import type { UserProfile } from "../login/user-profile.ts";
import styles from "./account-header.module.css";

/** Whose phone this is at the moment: read anew whenever somebody looks. */
export function AccountHeader({ readProfile }: { readProfile: () => Promise<UserProfile | undefined> }) {
  const [status, setStatus] = useState("加载中...");
  useShownChange((isShown) => {
    if (!isShown) return;
    readProfile().then(
      (profile) => setStatus(profile?.phone || profile?.nickname || "未登录"),
      () => setStatus("未登录"),
    );
  });
  const title = translateKey("A00072");
  // Text alone, line after line: a screen reader takes it as one.
  return (
    <p className={styles["header"]}>
      <span className={styles["title"]}>{title}</span>
      <span className="visually-hidden">，</span>
      <br />
      <span className={styles["status"]}>{status}</span>
    </p>
  );
}
