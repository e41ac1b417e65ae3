import { useState } from "react";
import { liftKinds, type LiftKindName } from "../lift/lift-leg.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";

const winds = { 没有风: 0, 门厅有风: 0.07, 风很大: 0.15 };
/** In hPa an hour. */
const weathers = { 天气稳定: 0, 气压上升: 0.4, 气压下降: -0.4, 暴风雨要来: -3 };

/** Rides that a phone can feel, and the air that its barometer measures. */
export function LiftControls({ phone }: { phone: SimulatedPhone }) {
  const [floors, setFloors] = useState(4);
  return (
    <div>
      <label>
        层数{" "}
        <input
          type="number"
          min={1}
          max={60}
          value={floors}
          onChange={(event) => setFloors(event.target.valueAsNumber || 1)}
        />
      </label>
      <button onClick={() => void phone.rideElevator(floors)}>乘电梯上 {floors} 层</button>
      <button onClick={() => void phone.rideElevator(-floors)}>乘电梯下 {floors} 层</button>
      <select
        aria-label="电梯"
        defaultValue={phone.liftKind}
        onChange={(event) => (phone.liftKind = event.target.value as LiftKindName)}
      >
        {Object.keys(liftKinds).map((kind) => (
          <option key={kind}>{kind}</option>
        ))}
      </select>
      <Choice label="风" values={winds} choose={phone.setWind} />
      <Choice label="天气" values={weathers} choose={phone.setWeather} />
      <label>
        <input
          type="checkbox"
          defaultChecked
          onChange={({ target }) => phone.setPressure(target.checked ? 1013.25 : undefined)}
        />{" "}
        气压计
      </label>
    </div>
  );
}

type ChoiceProps = {
  label: string;
  values: Readonly<Record<string, number>>;
  choose: (value: number) => void;
};

function Choice({ label, values, choose }: ChoiceProps) {
  return (
    <select aria-label={label} onChange={(event) => choose(values[event.target.value]!)}>
      {Object.keys(values).map((name) => (
        <option key={name}>{name}</option>
      ))}
    </select>
  );
}
