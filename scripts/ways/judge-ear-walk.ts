import type { LatLng } from "../../src/platform/map/engine/geometry.ts";
import { bearingTo, distanceTo, normalizeAngle } from "../../src/positioning/distance-and-bearing.ts";
import type { EarWalk } from "./ear-walk.ts";

/** Where a track turns by 60° or more within 8 m: the seconds and the angles. */
function turnsOf(track: readonly LatLng[]) {
  const found: { second: number; angle: number }[] = [];
  const angles = track.map((at, i) => {
    const [before, after] = [track[i - 6], track[i + 6]];
    if (!before || !after || distanceTo(before, at) < 3 || distanceTo(at, after) < 3) return 0;
    return normalizeAngle(bearingTo(at, after) - bearingTo(before, at));
  });
  angles.forEach((angle, i) => {
    const around = angles.slice(Math.max(0, i - 8), i + 9).map(Math.abs);
    if (Math.abs(angle) >= 60 && Math.abs(angle) === Math.max(...around) && found.at(-1)?.second !== i - 1) {
      found.push({ second: i, angle });
    }
  });
  return found;
}

/** What an obedient walker should not have heard, or should have. */
export function judge({ heard, track }: EarWalk) {
  const faults: string[] = [];
  const note = (second: number, fault: string) => faults.push(`${second.toFixed(0)} s: ${fault}`);
  const turns = turnsOf(track);
  for (const { second, angle } of turns) {
    const side = angle < 0 ? /左/ : /右/;
    const near = heard.find(
      ({ text, from, to }) => /^(现在|进入)/.test(text) && side.test(text) && from <= second + 2 && to >= second - 8,
    );
    if (Math.abs(angle) < 150 && !near) note(second, `no word at a bend of ${Math.round(angle)}°`);
  }
  let last = heard[0];
  for (const entry of heard) {
    const { text, from, to } = entry;
    const side = /^现在.*向(左|右)转弯/.exec(text)?.[1];
    if (side && !text.includes("过马路后")) {
      const isTrue = turns.some(
        ({ second, angle }) => angle < 0 === (side === "左") && second > from - 3 && second < to + 6,
      );
      if (!isTrue) note(from, `“${text}” without a turn`);
    }
    const again = heard.find(
      (other) => other !== entry && other.text === text && other.from > from && other.from < to + 8,
    );
    if (again) note(again.from, `“${text}” twice`);
    if (/方向偏/.test(text)) note(from, text);
    if (last && last !== entry && from - last.to > 30) note(last.to, `silence of ${(from - last.to).toFixed(0)} s`);
    const ahead = /^前方(\d+)米，/.exec(text);
    if (ahead && entry.walked > Number(ahead[1]) + 1) note(from, `“${text}” is over before it is heard`);
    last = entry;
  }
  return faults;
}
