import type { ReactNode } from "react";
import styles from "./settings-rows.module.css";

export const SettingsSectionTitle = ({ children }: { children: ReactNode }) => (
  <h2 className={styles["section"]}>{children}</h2>
);
