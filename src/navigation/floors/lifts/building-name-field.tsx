import styles from "./elevator-form.module.css";

export const BuildingNameField = ({ name = "", onType }: { name?: string; onType: (text: string) => void }) => (
  <label className={styles["field"]}>
    大楼名称
    <input
      type="text"
      autoComplete="off"
      enterKeyHint="done"
      placeholder="请输入大楼名称"
      defaultValue={name}
      onChange={({ target }) => onType(target.value)}
    />
  </label>
);
