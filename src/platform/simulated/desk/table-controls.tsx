import { useEffect, useRef, useState } from "react";
import type { PhoneOverTable } from "../camera/phone-over-table.ts";
import type { TableSheet } from "../camera/sheet-on-table.ts";
import type { DocumentTools } from "../desk-tools.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import styles from "./desk.module.css";
import { LabelledChoice } from "./labelled-choice.tsx";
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
      <LabelledChoice
        label="桌上放着"
        names={sheets}
        value={view.sheet}
        onChoose={(sheet) => phone.holdOverTable({ sheet })}
      />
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
      <SheetHint key={view.sheet} phone={phone} isCard={view.sheet === "card"} />
    </>
  );
}

/** What the app sees of the sheet, and what it would tell the user now. */
function SheetHint({ phone, isCard }: { phone: SimulatedPhone; isCard: boolean }) {
  const [{ corners, hint }, setSeen] = useState<ReturnType<DocumentTools["state"]>>({ corners: [], hint: "" });
  const [page, setPage] = useState<{ readonly address?: string; readonly news?: string }>({});
  const tools = useRef<DocumentTools>(undefined);
  useEffect(() => {
    const documents = phone.tools?.openDocuments(isCard);
    if (!documents) return undefined;
    tools.current = documents;
    const timer = setInterval(() => setSeen(documents.state()), 250);
    return () => {
      clearInterval(timer);
      documents.close();
    };
  }, [phone, isCard]);
  useEffect(() => () => URL.revokeObjectURL(page.address ?? ""), [page.address]);
  const takePage = async () => {
    setPage({ news: "正在拍照" });
    const cut = await tools.current?.takePage().catch(() => undefined);
    setPage(cut ? { address: URL.createObjectURL(cut) } : { news: "没有拍到纸" });
  };
  return (
    <div className={styles.sheetHint}>
      <svg viewBox="0 0 90 160" width="90" height="160" aria-hidden="true">
        <polygon points={corners.map(({ x, y }) => `${x * 90},${y * 160}`).join(" ")} />
      </svg>
      <output aria-label="拍摄提示">{hint}</output>
      <button onClick={() => void takePage()}>拍照并剪裁</button>
      {page.news}
      {page.address && <img src={page.address} alt="剪裁出的页面" />}
    </div>
  );
}
