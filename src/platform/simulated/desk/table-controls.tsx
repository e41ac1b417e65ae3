import type { PhoneOverTable } from "../camera/phone-over-table.ts";
import type { TableSheet } from "../camera/sheet-on-table.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { useWatched } from "./use-watched.ts";

const sheets: Readonly<Record<TableSheet, string>> = { letter: "一封信", card: "一张卡片" };

const sliders: readonly {
  readonly name: keyof PhoneOverTable;
  readonly label: string;
  readonly unit: string;
  readonly min: number;
  readonly max: number;
}[] = [
  { name: "x", label: "向右移", unit: "厘米", min: -20, max: 20 },
  { name: "y", label: "向手机底端移", unit: "厘米", min: -20, max: 20 },
  { name: "height", label: "高度", unit: "厘米", min: 8, max: 70 },
  { name: "turn", label: "右转", unit: "°", min: -180, max: 180 },
  { name: "leftUp", label: "左侧抬高", unit: "°", min: -30, max: 30 },
  { name: "topUp", label: "顶端抬高", unit: "°", min: -30, max: 30 },
];

/** How the phone is held over the sheet on the table. */
export function TableControls({ phone }: { phone: SimulatedPhone }) {
  const view = JSON.parse(useWatched(() => JSON.stringify(phone.tableView))) as SimulatedPhone["tableView"];
  return (
    <>
      <label>
        桌上放着{" "}
        <select
          value={view.sheet}
          onChange={(event) => phone.holdOverTable({ sheet: event.target.value as TableSheet })}
        >
          {Object.entries(sheets).map(([sheet, name]) => (
            <option key={sheet} value={sheet}>
              {name}
            </option>
          ))}
        </select>
      </label>
      {sliders.map(({ name, label, unit, ...range }) => (
        <label key={name}>
          {label} {Math.round(view[name])} {unit}{" "}
          <input
            type="range"
            {...range}
            defaultValue={view[name]}
            onChange={(event) => phone.holdOverTable({ [name]: event.target.valueAsNumber })}
          />
        </label>
      ))}
    </>
  );
}
