type SwitchProps = { label: string; isOn?: boolean; onChange: (isOn: boolean) => void };

/** `isOn` is how it stands at first. */
export function Switch({ label, isOn = false, onChange }: SwitchProps) {
  return (
    <label>
      <input type="checkbox" defaultChecked={isOn} onChange={({ target }) => onChange(target.checked)} /> {label}
    </label>
  );
}
