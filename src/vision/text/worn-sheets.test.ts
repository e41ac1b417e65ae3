import { expect, onTestFinished, test } from "vitest";
import { MethodChannels } from "../../platform/channels.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { provideTextEngine } from "./engine/text-engine-channel.ts";
import { PaddleOcrPlugin } from "./paddle-ocr-plugin.ts";
import { textSimilarity } from "./progressive-text-block-matcher.ts";
import { inReadingOrder } from "./reading-order.ts";
import { drawMedicineLeaflet, medicineLeaflet, photographWornSheet } from "./test-worn-sheets.ts";

const numbersIn = (text: string) => text.match(/\d+/g) ?? [];

test("no dose and no warning is lost on a leaflet that is bent or crumpled", async () => {
  const { files, cameras, device } = (await createTestPhone()).platform;
  const channels = new MethodChannels();
  const engine = provideTextEngine(channels, { files, frames: cameras.frames, device });
  onTestFinished(() => engine.end());
  const plugin = new PaddleOcrPlugin(channels);
  for (const wear of [{ bend: 0.05 }, { crumple: 0.012 }, { bend: 0.04, crumple: 0.012, seed: 4 }]) {
    const { pixels: imageData, width, height } = photographWornSheet(drawMedicineLeaflet, { ...wear, noise: 12 });
    const blocks = await plugin.recognizeText({ imageData, width, height, format: "rgba", rotation: 0 });
    const read = inReadingOrder(blocks).map(({ text }) => text);
    const lost = medicineLeaflet.filter((line) => !read.some((other) => textSimilarity(line, other) > 0.8));
    expect({ wear, lost, numbers: numbersIn(read.join("\n")) }).toEqual({
      wear,
      lost: [],
      numbers: numbersIn(medicineLeaflet.join("\n")),
    });
  }
}, 120_000);
