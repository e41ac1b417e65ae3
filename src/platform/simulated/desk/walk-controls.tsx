import { useEffect, useRef, useState } from "react";
import { WebAssets } from "../../browser/web-assets.ts";
import { fetchMap } from "../../map/engine/fetch-map.ts";
import type { LatLng } from "../../map/engine/geometry.ts";
import { openTownMap } from "../../map/town-map.ts";
import type { MapRecord } from "../../map/view/map-record.ts";
import { sceneOf } from "../../map/view/map-scene.ts";
import { MapView } from "../../map/view/map-view.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { GuidedWalkControls } from "./guided-walk-controls.tsx";
import { LabelledChoice } from "./labelled-choice.tsx";
import { Switch } from "./switch.tsx";
import styles from "./walk-controls.module.css";
import { useWatched } from "./use-watched.ts";

/** In kilometres an hour. */
const speeds = { "5": "5 公里/时", "20": "20 公里/时" };

type Told = LatLng & { readonly title: string };

/** The town with the phone in it: a long press chooses a place, and the phone is put there or walks there. */
export function WalkControls({ phone }: { phone: SimulatedPhone }) {
  const { walker } = phone;
  const [chosen, setChosen] = useState<LatLng>();
  const [goal, setGoal] = useState<LatLng>();
  const [hasNoWay, setHasNoWay] = useState(false);
  const isWalking = useWatched(() => walker.isWalking);
  const believed = useWatched(() => phone.tools?.position());
  const [told, setTold] = useState<readonly Told[]>([]);
  const { place, lookAtPhone } = useTownMap(walker, chosen, told, setChosen);
  const go = async (goal: LatLng) => {
    const start = walker.position;
    setChosen(undefined);
    setTold([]);
    setHasNoWay(!(await walker.walkTo(goal)));
    setTold((await phone.tools?.tellsOfWay(start, goal)) ?? []);
  };
  return (
    <div>
      <div
        ref={place}
        className={styles["map"]}
        // Who scrolls past it wants the controls below; with the key, or two fingers on a touchpad, it is the map's.
        onWheelCapture={(event) => !event.ctrlKey && event.stopPropagation()}
      />
      {chosen ? (
        <>
          <button onClick={() => void go(chosen)}>走到这里</button>
          <button
            onClick={() => {
              setGoal(chosen);
              setChosen(undefined);
            }}
          >
            让地图带到这里
          </button>
          <button
            onClick={() => {
              walker.moveTo(chosen);
              setChosen(undefined);
            }}
          >
            把手机放到这里
          </button>
        </>
      ) : (
        <span>{hasNoWay ? "没有路。" : ""}长按地图选一个地方。</span>
      )}
      {goal && <GuidedWalkControls phone={phone} goal={goal} onEnd={() => setGoal(undefined)} />}
      <button onClick={lookAtPhone}>看手机</button>
      <button onClick={() => (isWalking ? walker.stop() : walker.goAhead())}>{isWalking ? "停下" : "继续走"}</button>
      <button onClick={() => walker.turnBack()}>掉头</button>
      <button onClick={() => walker.stray(40)}>向右走偏 40 米</button>
      <button onClick={() => walker.stray(0)}>回到路上</button>
      <LabelledChoice label="速度" names={speeds} onChoose={(speed) => (walker.speed = Number(speed))} />
      <Switch label="卫星" isOn={walker.hasSatellites} onChange={(isOn) => (walker.hasSatellites = isOn)} />
      <Switch label="高楼间漂移" isOn={walker.drift > 0} onChange={(isOn) => (walker.drift = isOn ? 15 : 0)} />
      <Switch label="定位开关" isOn onChange={phone.setLocationOn} />
      <pre aria-label="应用以为的位置">{believed}</pre>
    </div>
  );
}

function useTownMap(
  walker: SimulatedPhone["walker"],
  chosen: LatLng | undefined,
  told: readonly Told[],
  choose: (at: LatLng) => void,
) {
  const place = useRef<HTMLDivElement>(null);
  const map = useRef<{ view: MapView; record: MapRecord }>(undefined);
  useEffect(() => {
    const record: MapRecord = { id: 0, centre: walker.position, zoom: 16, type: 0, markers: [], line: [], calls: [] };
    const { address } = openTownMap(new WebAssets(import.meta.env.BASE_URL));
    const scene = fetchMap(address).then(sceneOf);
    const view = new MapView(place.current!, record, scene, { shown: () => {}, pressed: choose });
    map.current = { view, record };
    const endWatch = walker.watch(() => {
      record.own = { ...walker.position, heading: walker.heading };
      record.line = walker.way;
      const { vehicle } = walker;
      if (vehicle) record.fusion = { ...vehicle.position, heading: vehicle.heading };
      view.redraw();
    });
    return () => {
      endWatch();
      view.close();
    };
  }, [walker, choose]);
  useEffect(() => {
    const goal = chosen && { ...chosen, title: "这里", isStation: false, isTerminal: false };
    const events = told.map((one) => ({ ...one, isStation: true, isTerminal: false }));
    map.current?.record.markers.splice(0, Infinity, ...(goal ? [goal] : []), ...events);
    map.current?.view.redraw();
  }, [chosen, told]);
  const lookAtPhone = () => map.current?.view.look(walker.position, map.current.record.zoom, true);
  return { place, lookAtPhone };
}
