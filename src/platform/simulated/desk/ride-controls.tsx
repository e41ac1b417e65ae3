import { useState } from "react";
import type { TransitStation } from "../../map/engine/transit.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { useWatched } from "./use-watched.ts";

/** Buses and trains: the phone is put beside a stop, the next one comes, and takes it along. */
export function RideControls({ phone: { platform, walker } }: { phone: SimulatedPhone }) {
  const [stations, setStations] = useState<readonly TransitStation[]>([]);
  const state = useWatched(() => {
    const { vehicle, isAboard } = walker;
    if (!vehicle) return "";
    const { line, openAt, nextStop } = vehicle;
    return `${isAboard ? "在车上，" : ""}${line}${openAt ? `停在${openAt.name}` : `开往${nextStop?.name}`}`;
  });
  const isOpen = useWatched(() => walker.vehicle?.openAt !== undefined);
  const isAboard = useWatched(() => walker.isAboard);
  const look = async () => {
    const args = { stationName: "", location: walker.position };
    const found = await platform.channels.invoke("amap_native", "searchBusStation", args);
    setStations((found as { stations: TransitStation[] } | null)?.stations.slice(0, 12) ?? []);
  };
  const wait = (station: TransitStation, line: string) => {
    walker.moveTo(station);
    setStations([]);
    void walker.waitFor(line);
  };
  return (
    <div>
      <button disabled={isAboard} onClick={() => void look()}>
        附近的车站
      </button>
      {stations.map((station) =>
        station.lines.map((line) => (
          <button key={station.id + line} onClick={() => wait(station, line)}>
            在{station.name}等{line}
          </button>
        )),
      )}
      <button disabled={!isOpen || isAboard} onClick={() => walker.board()}>
        上车
      </button>
      <button disabled={!isOpen || !isAboard} onClick={() => walker.alight()}>
        下车
      </button>
      <output>{state}</output>
    </div>
  );
}
