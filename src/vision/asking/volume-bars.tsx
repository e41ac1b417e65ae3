import { useEffect, useRef } from "react";
import styles from "./volume-bars.module.css";

const count = 8;
const tick = 16;
const randomHeight = () => 8 + Math.random() * 16;

/** Bars that dance while the phone listens. They are drawn past React: nothing else changes with them. */
export function VolumeBars() {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const bars = Array.from(row.current!.children as HTMLCollectionOf<HTMLElement>, (element) => ({
      element,
      height: 16,
      target: randomHeight(),
      velocity: 0,
    }));
    const timer = setInterval(() => {
      for (const bar of bars) {
        bar.velocity = bar.velocity * 0.8 + (bar.target - bar.height) * 0.15;
        bar.height += bar.velocity;
        if (Math.abs(bar.target - bar.height) < 1 && Math.abs(bar.velocity) < 0.5) bar.target = randomHeight();
        bar.element.style.scale = `1 ${bar.height / 16}`;
      }
    }, tick);
    return () => clearInterval(timer);
  }, []);
  return (
    <div ref={row} className={styles["bars"]} aria-hidden="true">
      {Array.from({ length: count }, (_, index) => (
        <span key={index} />
      ))}
    </div>
  );
}
