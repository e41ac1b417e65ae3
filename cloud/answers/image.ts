import { Hono } from "hono";
import { z } from "zod";
import type { CloudEnv } from "../cloud-env.ts";
import { check } from "../envelope.ts";
import {
  agentRequest,
  earlierMessages,
  picturePrompt,
  picturesIn,
  questionPrompt,
  readAgentRequest,
  subjectOf,
} from "./agent-request.ts";
import { streamAnswer } from "./answer-stream.ts";
import { describe, isPictureData, jpegBytes, lookAt } from "./picture.ts";

const imageRequest = agentRequest.extend({ scene: z.string().min(1), stream: z.literal(true) });
const lookRequest = imageRequest.extend({ history: earlierMessages.optional(), user_prompt: picturePrompt });
const followUpRequest = imageRequest.extend({ history: earlierMessages, user_prompt: questionPrompt });

function describePicture(prompt: z.output<typeof picturePrompt>): string {
  const [{ text }, { image_url }] = prompt.content;
  const { shape, looks } = describe(lookAt(jpegBytes(image_url.url)));
  const question = subjectOf(text);
  const asked = question && `您问的是：${question}。`;
  return `${asked}本地测试服务收到一张${shape}。${looks}。`;
}

function answerFollowUp(question: string, history: z.output<typeof earlierMessages>): string {
  const asked = `您问的是：${subjectOf(question)}。在这之前有 ${history.length} 条消息。`;
  const picture = picturesIn(history).findLast(isPictureData);
  if (!picture) return `${asked}本地测试服务没有收到之前的照片。`;
  const { shape, looks } = describe(lookAt(jpegBytes(picture)));
  return `${asked}本地测试服务只看得出，那是一张${shape}，${looks}。`;
}

export const imageRoom = (pauses: number) =>
  new Hono<CloudEnv>().post("/image", async (c) => {
    const body = await readAgentRequest(c, z.looseObject({ user_prompt: z.looseObject({ content: z.unknown() }) }));
    if (typeof body.user_prompt.content === "string") {
      const { user_prompt, history } = check(followUpRequest, body);
      return streamAnswer(c, answerFollowUp(user_prompt.content, history), pauses);
    }
    return streamAnswer(c, describePicture(check(lookRequest, body).user_prompt), pauses);
  });
