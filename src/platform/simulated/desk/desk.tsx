import { useEffect, useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { controlGroups, phoneRecords } from "./control-groups.tsx";
import styles from "./desk.module.css";
import { useWatched } from "./use-watched.ts";

type PhoneWindow = Window & { phone?: SimulatedPhone };

/** The phone with the app in it, and its controls beside it. The app has a document of its own, so that its dialogs can't switch the controls off. */
export function showDesk(address: URLSearchParams) {
  address.set("phone", "simulated");
  createRoot(document.getElementById("root")!).render(<Desk source={`/?${address}`} />);
}

function Desk({ source }: { source: string }) {
  const [frame, setFrame] = useState<HTMLIFrameElement | null>(null);
  const phone = usePhoneIn(frame);
  return (
    <div className={styles["desk"]}>
      <div className={styles["stand"]}>
        <iframe
          ref={setFrame}
          className={styles["screen"]}
          src={source}
          title="手机"
          allow="camera; microphone; geolocation; autoplay; clipboard-write"
        />
      </div>
      <main className={styles["controls"]} aria-label="手机控制">
        <h1>Kestrova 模拟手机</h1>
        <p>左边是应用，这里代替手机的按键、传感器和网络。控制台里的 phone 是同一部手机。</p>
        {phone &&
          controlGroups.map(({ title, Controls, isFolded }) => (
            <details key={title} open={!isFolded}>
              <summary>{title}</summary>
              <Controls phone={phone} />
            </details>
          ))}
      </main>
      <aside className={styles["records"]} aria-label="手机的反应">
        {phone &&
          phoneRecords.map(({ title, read }) => <PhoneRecord key={title} title={title} read={() => read(phone)} />)}
      </aside>
    </div>
  );
}

function PhoneRecord({ title, read }: { title: string; read: () => string }) {
  const lines = useWatched(read);
  const list = useRef<HTMLPreElement>(null);
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [lines]);
  return (
    <>
      <h2>{title}</h2>
      <pre ref={list}>{lines || "还没有"}</pre>
    </>
  );
}

/** The phone behind the glass; another one after each reload. */
function usePhoneIn(frame: HTMLIFrameElement | null) {
  const [phone, setPhone] = useState<SimulatedPhone>();
  useEffect(() => {
    const timer = setInterval(() => {
      const current = (frame?.contentWindow as PhoneWindow | null | undefined)?.phone;
      (window as PhoneWindow).phone = current as SimulatedPhone;
      setPhone(current);
    }, 200);
    return () => clearInterval(timer);
  }, [frame]);
  return phone;
}
