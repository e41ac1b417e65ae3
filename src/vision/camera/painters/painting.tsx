import { useEffect, useRef } from "react";
import type { Painter } from "./painter.ts";
import styles from "./painting.module.css";

/** How far a painter may draw beyond its area. */
const bleed = 5;

/** A painter's picture over the whole of the element around it. Those who listen lose nothing: it is hidden from them. */
export function Painting({ painter }: { painter: Painter }) {
  const element = useRef<HTMLCanvasElement>(null);
  const shown = useRef(painter);

  const paint = () => {
    const canvas = element.current!;
    const { clientWidth: width, clientHeight: height } = canvas.parentElement!;
    canvas.width = (width + 2 * bleed) * devicePixelRatio;
    canvas.height = (height + 2 * bleed) * devicePixelRatio;
    const context = canvas.getContext("2d")!;
    context.scale(devicePixelRatio, devicePixelRatio);
    context.translate(bleed, bleed);
    shown.current.paint(context, { width, height });
  };

  useEffect(() => {
    const resized = new ResizeObserver(paint); // calls at once, too
    resized.observe(element.current!.parentElement!);
    return () => resized.disconnect();
  }, []);

  useEffect(() => {
    const previous = shown.current;
    shown.current = painter;
    if (painter !== previous && painter.shouldRepaint(previous)) paint();
    return painter.animation?.onTick(paint);
  }, [painter]);

  return <canvas ref={element} className={styles["painting"]} aria-hidden="true" />;
}
