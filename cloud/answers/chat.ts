import { Hono } from "hono";
import { z } from "zod";
import type { CloudEnv } from "../cloud-env.ts";
import {
  agentRequest,
  earlierMessages,
  picturesIn,
  questionPrompt,
  readAgentRequest,
  subjectOf,
} from "./agent-request.ts";
import { streamAnswer } from "./answer-stream.ts";

const chatRequest = agentRequest.extend({
  history: earlierMessages,
  user_prompt: questionPrompt,
  stream: z.literal(true),
});

function answerQuestion(question: string, history: z.output<typeof earlierMessages>): string {
  const pictures = picturesIn(history).length;
  const earlier =
    history.length === 0
      ? "这是我们的第一条消息。"
      : `在这之前有 ${history.length} 条消息${pictures > 0 ? `，其中有 ${pictures} 张照片` : ""}。`;
  return `您问的是：${subjectOf(question)}。我是本地测试服务，还不会真正回答。${earlier}`;
}

export const chatRoom = (pauses: number) =>
  new Hono<CloudEnv>().post("/chat", async (c) => {
    const { user_prompt, history } = await readAgentRequest(c, chatRequest);
    return streamAnswer(c, answerQuestion(user_prompt.content, history), pauses);
  });
