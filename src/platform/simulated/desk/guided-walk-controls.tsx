import { useEffect, useRef } from "react";
import type { LatLng } from "../../map/engine/geometry.ts";
import {
  type WalkEnds,
  walkNaviChannel,
  type WalkNaviParameters,
  type WalkNaviReports,
  walkNaviView,
} from "../../map/guide/walk-navi-channel.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import styles from "./walk-controls.module.css";
import { useWatched } from "./use-watched.ts";

/** The map SDK leads to a goal: its view, the phone that walks as it says, and its reports of each second. */
export function GuidedWalkControls({ phone, goal, onEnd }: { phone: SimulatedPhone; goal: LatLng; onEnd: () => void }) {
  const place = useRef<HTMLDivElement>(null);
  const reports = useRef<string[]>([]);
  const list = useRef<HTMLPreElement>(null);
  const lines = useWatched(() => reports.current.join("\n"));
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [lines]);
  useEffect(() => {
    reports.current = [];
    return showWalk(phone, goal, place.current!, (line) => {
      reports.current = [...reports.current.slice(-99), line];
    });
  }, [phone, goal]);
  return (
    <div className={styles["guide"]}>
      <div ref={place} className={styles["map"]} />
      <button onClick={onEnd}>结束带路</button>
      <pre ref={list} className={styles["reports"]} aria-label="带路的报告">
        {lines}
      </pre>
    </div>
  );
}

/** Does what the app does while it guides. Returns the way to end it. */
function showWalk(
  { platform, walker }: SimulatedPhone,
  goal: LatLng,
  element: HTMLElement,
  tell: (line: string) => void,
) {
  const { channels, views } = platform;
  const { latitude: originLat, longitude: originLng } = walker.position;
  const ends: WalkEnds = { originLat, originLng, destLat: goal.latitude, destLng: goal.longitude };
  const { id, remove } = views.show(
    walkNaviView,
    {
      startLat: originLat,
      startLng: originLng,
      endLat: goal.latitude,
      endLng: goal.longitude,
      useEmulatorNavi: false,
      emulatorNaviType: 0,
      emulatorNaviSpeed: 5,
      mapTrackingMode: "headingUp",
      routeIndex: 0,
      destinationName: "这里",
    } satisfies WalkNaviParameters,
    element,
  );
  const channel = walkNaviChannel(id);
  const command = (method: string, args?: unknown) => void channels.invoke(channel, method, args).catch(reportError);
  const endReports = channels.handle(channel, (name, values) => {
    if (name === "onCalculateRouteSuccess") {
      const { polyline, routeLength } = values as WalkNaviReports["onCalculateRouteSuccess"];
      walker.walk(polyline.map(({ lat, lng }) => ({ latitude: lat, longitude: lng })));
      return tell(`${name} ${routeLength} 米`);
    }
    tell(`${name} ${shortened(values)}`);
    if (name === "onYawDetected") command("recalculateRoute");
  });
  command("startNavigation", ends);
  return () => {
    endReports();
    remove();
  };
}

const shortened = (values: unknown) =>
  Object.entries((values ?? {}) as Record<string, unknown>)
    .map(([name, value]) => `${name}=${typeof value === "number" ? Number(value.toFixed(5)) : String(value)}`)
    .join(" ");
