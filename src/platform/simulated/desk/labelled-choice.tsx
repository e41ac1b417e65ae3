type LabelledChoiceProps<Value extends string> = {
  label: string;
  names: Readonly<Record<Value, string>>;
  /** What holds now. Without it the first one does until another is chosen. */
  value?: Value;
  onChoose: (value: Value) => void;
};

export function LabelledChoice<Value extends string>({ label, names, value, onChoose }: LabelledChoiceProps<Value>) {
  return (
    <label>
      {label}{" "}
      <select {...(value !== undefined && { value })} onChange={({ target }) => onChoose(target.value as Value)}>
        {Object.entries<string>(names).map(([choice, name]) => (
          <option key={choice} value={choice}>
            {name}
          </option>
        ))}
      </select>
    </label>
  );
}

type ChoiceProps = { label: string; names: readonly string[]; first?: string; onChoose: (name: string) => void };

/** Its label is only heard. */
export function Choice({ label, names, first, onChoose }: ChoiceProps) {
  return (
    <select aria-label={label} defaultValue={first} onChange={({ target }) => onChoose(target.value)}>
      {names.map((name) => (
        <option key={name}>{name}</option>
      ))}
    </select>
  );
}
