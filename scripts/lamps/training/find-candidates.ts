// Pictures come in: width, height, pixels. The candidates of the app's own search go out, each with what the tiny network sees.
import { isGreenSign } from "../../../src/vision/traffic-lights/finder/engine/green-sign.ts";
import { findCandidates } from "../../../src/vision/traffic-lights/finder/engine/lamp-candidates.ts";
import { cropAround } from "../../../src/vision/traffic-lights/finder/engine/lamp-crop.ts";
import { cropSide } from "../../../src/vision/traffic-lights/finder/engine/lamp-engine.ts";
import { green } from "../../../src/vision/traffic-lights/finder/traffic-light.ts";

/** The bytes that come in, in pieces of the lengths that are asked for. */
async function* pieces(): AsyncGenerator<Buffer, void, number> {
  let waiting = Buffer.alloc(0);
  let length = yield waiting;
  for await (const chunk of process.stdin as AsyncIterable<Buffer>) {
    waiting = Buffer.concat([waiting, chunk]);
    while (waiting.length >= length) {
      const piece = waiting.subarray(0, length);
      waiting = waiting.subarray(length);
      length = yield piece;
    }
  }
}

const crop = new Float32Array(cropSide * cropSide * 3);
const between = (least: number, most: number) => least + (most - least) * Math.random();

const input = pieces();
await input.next(0);
for (let head; (head = (await input.next(8)).value);) {
  const [width, height] = [head.readUInt32LE(0), head.readUInt32LE(4)];
  const { value: pixels } = await input.next(width * height * 4);
  if (!pixels) break;
  const picture = { rgba: new Uint8Array(pixels), width, height };
  const found = findCandidates(picture).filter(
    (candidate) => candidate.label !== green || !isGreenSign(picture, candidate),
  );
  const count = Buffer.alloc(4);
  count.writeUInt32LE(found.length);
  process.stdout.write(count);
  for (const candidate of found) {
    const view = { reach: between(2.7, 4.3), right: between(-0.12, 0.12), down: between(-0.12, 0.12) };
    cropAround(picture, candidate, { ...view, isMirrored: Math.random() < 0.5 }, crop, cropSide);
    const { x, y, width: across, height: down, label } = candidate;
    process.stdout.write(Buffer.from(new Float32Array([x, y, across, down, label]).buffer));
    process.stdout.write(Buffer.from(crop.map((value) => Math.round(value * 255))));
  }
}
