import { between, distance } from "../../src/platform/map/engine/geometry.ts";
import type { MappedWay } from "./mapped-ways.ts";
import { Track } from "./track.ts";
import { SureWalker } from "./walkers.ts";

/** Metres that they go on before the judge gives up. */
const astray = 300;

/** Knows the way, but goes straight on at its first real turn. */
export class MissingWalker extends SureWalker {
  missedAt: number | undefined;

  protected override take(way: MappedWay) {
    // A new way comes when somebody has noticed.
    if (this.track) return;
    super.take(way);
    const track = this.track as Track | undefined;
    const corner = track?.turns(60).find(({ at }) => at > 80 && at < track.length - 60);
    if (!track || !corner) return;
    this.missedAt = corner.at;
    const [before, here] = [track.at(corner.at - 15), track.at(corner.at - 3)];
    const beyond = between(before, here, 1 + astray / distance(before, here));
    this.track = new Track([...track.points.filter((_, i) => track.along[i]! < corner.at - 3), here, beyond]);
  }

  get metresAstray() {
    return this.metres - (this.missedAt ?? this.metres);
  }

  get isNoticed() {
    const isOff = this.walk.heard.some(
      ({ text, metres }) => text.includes("偏离路线") && metres > (this.missedAt ?? 0),
    );
    return this.metresAstray > 0 && (isOff || this.walk.ways.length > 1);
  }
}
