import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import { z } from "zod";
import type { CloudEnv } from "../cloud-env.ts";
import { success } from "../envelope.ts";
import { agentRequest, picturePrompt, readAgentRequest } from "./agent-request.ts";
import { describe, jpegBytes, lookAt } from "./picture.ts";

const ocrRequest = agentRequest.extend({ history: z.array(z.unknown()).length(0), user_prompt: picturePrompt });

type Box = [left: number, top: number, right: number, bottom: number];

const corners = ([left, top, right, bottom]: Box) => [
  [left, top],
  [right, top],
  [right, bottom],
  [left, bottom],
];

export const ocrRoom = () =>
  new Hono<CloudEnv>().post("/ocr", async (c) => {
    const { user_prompt } = await readAgentRequest(c, ocrRequest);
    const picture = lookAt(jpegBytes(user_prompt.content[1].image_url.url));
    const { width, height } = picture;
    const { shape, looks } = describe(picture);
    const texts = ["本地测试服务还不会识别文字。", `收到一张${shape}。`, `${looks}。`];
    const boxes = texts.map((_, line): Box => {
      const top = Math.round((height * (line + 1)) / (texts.length + 2));
      return [Math.round(width * 0.1), top, Math.round(width * 0.9), top + Math.round(height * 0.1)];
    });
    return success(c, {
      id: `ocr-${randomUUID()}`,
      image_width: width,
      image_height: height,
      ocr_result: {
        blocks: texts.map((text, line) => ({ type: "text", text, box: boxes[line] })),
        rec_texts: texts,
        rec_scores: texts.map(() => 1),
        rec_polys: boxes.map(corners),
        rec_boxes: boxes,
        dt_polys: boxes.map(corners),
        textline_orientation_angles: texts.map(() => 0),
        ocr_orientation_angle: 0,
      },
    });
  });
