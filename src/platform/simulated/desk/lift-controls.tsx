import { useState } from "react";
import { liftKinds, type LiftKindName } from "../lift/lift-leg.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { Choice } from "./labelled-choice.tsx";
import { Switch } from "./switch.tsx";

const winds: Readonly<Record<string, number>> = { 没有风: 0, 门厅有风: 0.07, 风很大: 0.15 };
/** In hPa an hour. */
const weathers: Readonly<Record<string, number>> = { 天气稳定: 0, 气压上升: 0.4, 气压下降: -0.4, 暴风雨要来: -3 };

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
      <Choice
        label="电梯"
        names={Object.keys(liftKinds)}
        first={phone.liftKind}
        onChoose={(kind) => (phone.liftKind = kind as LiftKindName)}
      />
      <Choice label="风" names={Object.keys(winds)} onChoose={(name) => phone.setWind(winds[name]!)} />
      <Choice label="天气" names={Object.keys(weathers)} onChoose={(name) => phone.setWeather(weathers[name]!)} />
      <Switch label="气压计" isOn onChange={(isOn) => phone.setPressure(isOn ? 1013.25 : undefined)} />
    </div>
  );
}
