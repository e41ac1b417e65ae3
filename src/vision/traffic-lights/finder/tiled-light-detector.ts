import { areaOf, shift } from "./boxes.ts";
import type { DetectStrategy } from "./detect-strategy.ts";
import type { Look } from "./engine/lamp-engine.ts";
import { cutPicture, type Picture } from "./picture.ts";
import { mergeDuplicates, orderTilesByColor, regionFromPrevious, tileGrid, tileOffsets, tileStride } from "./tiles.ts";
import type { TrafficLight } from "./traffic-light.ts";

/** Finds the lights of a picture or a piece of one. */
export type RunDetector = (picture: Picture, look: Look) => Promise<readonly TrafficLight[]>;

export type DetectionPass = {
  readonly lights: readonly TrafficLight[];
  readonly mode: "roi" | "full" | "full-empty" | "sliding" | "two-square";
  readonly debugLines: readonly string[];
};

/** Hears what the tiles have shown so far, each time that this changes. */
export type EarlyReport = (lights: readonly TrafficLight[]) => void;

type TiledLook = {
  readonly mode: "sliding" | "two-square";
  readonly side: number;
  readonly report: EarlyReport;
};

const slidingSide = 640;
/** So long only the surroundings of known lights are looked at. A nearer lamp may have come into view beside them. */
const longestFollowing = 1000;

/** Decides how much of a picture is looked at: the square around known lights, all of it, or tile after tile. */
export class TiledLightDetector {
  private strategy: DetectStrategy = "twoSquare";
  private isSlidingQueued = false;
  private followsSince: number | undefined;

  constructor(
    private readonly runDetector: RunDetector,
    private readonly tilesAfterFirstHit = Number.POSITIVE_INFINITY,
  ) {}

  setStrategy(strategy: DetectStrategy) {
    this.strategy = strategy;
    if (strategy === "fullOnly") this.isSlidingQueued = false;
  }

  /** `time` is that of the picture, in milliseconds. */
  async detectFrame(
    picture: Picture,
    time: number,
    previous: readonly TrafficLight[],
    report: EarlyReport,
  ): Promise<DetectionPass> {
    const region = regionFromPrevious(previous, picture);
    if (region && time - (this.followsSince ??= time) < longestFollowing) {
      this.isSlidingQueued = false;
      const { value, text } = await timed(() => this.runDetector(cutPicture(picture, region), "first"));
      const { x, y, width, height } = region;
      const lights = value.map((light) => shift(light, region));
      const line = `roi: ${text} rect=${x},${y},${width}x${height} raw=${lights.length}`;
      return { lights, mode: "roi", debugLines: [line] };
    }
    this.followsSince = undefined;
    const isInSquares = this.strategy === "twoSquare";
    if (isInSquares || this.strategy === "slidingOnly" || this.isSlidingQueued) {
      this.isSlidingQueued = false;
      const mode = isInSquares ? "two-square" : "sliding";
      const side = isInSquares ? Math.min(picture.width, picture.height) : slidingSide;
      const { value, text } = await timed(() => this.scanTiles(picture, { mode, side, report }));
      return { lights: value.lights, mode, debugLines: [`${mode}-total: ${text}`, ...value.debugLines] };
    }
    const { value: lights, text } = await timed(() => this.runDetector(picture, "first"));
    const line = `full: ${text} raw=${lights.length}`;
    this.isSlidingQueued = lights.length === 0 && this.strategy === "fullPlusSliding";
    if (lights.length > 0) return { lights, mode: "full", debugLines: [line] };
    return { lights, mode: "full-empty", debugLines: [line, `sliding: queued next-frame=${this.isSlidingQueued}`] };
  }

  private async scanTiles(picture: Picture, { mode, side, report }: TiledLook) {
    const columns = tileOffsets(picture.width, side).length;
    const rows = tileOffsets(picture.height, side).length;
    const tiles = orderTilesByColor(picture, tileGrid(picture, side));
    const hits: string[] = [];
    const merged: TrafficLight[] = [];
    let lights: readonly TrafficLight[] = [];
    let firstHit: number | undefined;
    let lastSignature = "";
    for (const [place, tile] of tiles.entries()) {
      const piece = tiles.length === 1 ? picture : cutPicture(picture, tile);
      const found = await this.runDetector(piece, "first");
      hits.push(`#${place}@${tile.x},${tile.y} ${tile.width}x${tile.height}=${found.length}`);
      if (found.length > 0) {
        firstHit ??= place;
        merged.push(...found.map((light) => shift(light, tile)));
        lights = tiles.length === 1 ? merged : mergeDuplicates(merged);
        const signature = signatureOf(lights);
        if (signature !== lastSignature) {
          report(lights);
          lastSignature = signature;
        }
      }
      if (firstHit !== undefined && place - firstHit >= this.tilesAfterFirstHit) break;
    }
    const grid = `tiles=${columns}x${rows} stride=${tileStride(side)} overlap=10%`;
    const debugLines = [
      `${mode}: ${grid} raw=${merged.length} deduped=${lights.length}`,
      `${mode}-hits: ${hits.join(" | ")}`,
    ];
    return { lights, debugLines };
  }
}

function signatureOf(lights: readonly TrafficLight[]) {
  return lights
    .toSorted((a, b) => a.label - b.label || areaOf(b) - areaOf(a) || a.x - b.x || a.y - b.y)
    .map(
      ({ label, x, y, width, height }) => `${label}:${[x, y, width].map(Math.round).join(",")}x${Math.round(height)}`,
    )
    .join("|");
}

async function timed<T>(work: () => Promise<T>) {
  const start = performance.now();
  const value = await work();
  return { value, text: `${Math.floor(performance.now() - start)}ms` };
}
