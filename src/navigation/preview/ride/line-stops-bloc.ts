import { Bloc, type Work } from "../../../core/bloc.ts";
import type { StopInfo } from "../../guidance/journey/transit-info.ts";
import { findLineStops, lacksStops, type LineSearch } from "./find-line-stops.ts";
import { chosenLine, linesOf, type Ride } from "./ride-lines.ts";

export type LineStopsState = {
  /** Among the ride's lines. */
  readonly selectedLine: number;
  /** What the map knows of a line's stops, by the line's number; "none" when it doesn't help. */
  readonly loadedStops: ReadonlyMap<number, readonly StopInfo[] | "none">;
};

export type LineStopsEvent = { type: "lineSelected"; index: number } | { type: "stopsWanted"; index: number };

/** The stops of a ride, line by line: whatever the map answers belongs to the line that it was asked for. */
export class LineStopsBloc extends Bloc<LineStopsEvent, LineStopsState> {
  private readonly asked = new Set<number>();

  constructor(
    readonly ride: Ride,
    selectedLine: number,
    private readonly map: LineSearch,
  ) {
    super({ selectedLine: linesOf(ride)[selectedLine] ? selectedLine : 0, loadedStops: new Map() });
  }

  override open() {
    this.add({ type: "stopsWanted", index: this.state.selectedLine });
  }

  protected async handle({ type, index }: LineStopsEvent, work: Work<LineStopsState>) {
    if (type === "lineSelected") {
      work.emit({ ...this.state, selectedLine: index });
      return this.add({ type: "stopsWanted", index });
    }
    const line = chosenLine(this.ride, index);
    if (!lacksStops(line) || this.asked.has(index)) return;
    this.asked.add(index);
    const found = await work.wait(findLineStops(this.map, line));
    work.emit({ ...this.state, loadedStops: new Map([...this.state.loadedStops, [index, found ?? "none"]]) });
  }
}

/** The chosen line with its stops, and whether more of them are still being looked for. */
export function shownLine(ride: Ride, { selectedLine, loadedStops }: LineStopsState) {
  const line = chosenLine(ride, selectedLine);
  const loaded = loadedStops.get(selectedLine);
  return {
    line: loaded && loaded !== "none" ? { ...line, stops: loaded } : line,
    isLoading: lacksStops(line) && !loaded,
  };
}
