import { z } from "zod";
import { Refusal, codes, parsed } from "../envelope.ts";
import type { ModelServer } from "./mind-settings.ts";

export const unusable = new Refusal(502, codes.serviceFault, "语言模型没有正常回答");
export const silent = new Refusal(504, codes.serviceFault, "语言模型没有回答");

/** Long enough for a reason, too short for a conversation. */
const longestReason = 200;
const usedUp = ["insufficient_quota", "Arrearage"];

const fault = z.object({ message: z.unknown(), msg: z.unknown(), code: z.unknown(), type: z.unknown() }).partial();

/** What is wrong, in the forms that servers have for it. */
function faultIn(text: string): z.output<typeof fault> {
  const body = parsed(text);
  // A page tells nothing, and half an answer is somebody's conversation.
  if (body === undefined) return { message: /^\s*[<{[]/.test(text) ? undefined : text };
  const { error, detail, ...rest } = z.looseObject({}).safeParse(body).data ?? {};
  const told = error ?? detail ?? rest;
  if (typeof told === "string") return { message: told };
  return fault.safeParse(Array.isArray(told) ? told[0] : told).data ?? {};
}

/** Why a server refuses, in its own words. They may quote the key and what was sent. */
export function reasonIn(text: string, key?: string): string {
  const { message, msg } = faultIn(text);
  const told = message ?? msg;
  const [words = ""] = (typeof told === "string" ? told : "").split(/['"]input/);
  return (key ? words.replaceAll(key, "…") : words).replace(/\s+/g, " ").trim().slice(0, longestReason);
}

/** For the desk, with what helps against the most common mistake. */
export function describeRefusal({ url, key }: Omit<ModelServer, "model">, status: number, text: string): string {
  const reason = reasonIn(text, key);
  const isPathWrong = !/\/v\d/.test(url) && (!reason || /endpoint|not found|no route|cannot post/i.test(reason));
  const hint = isPathWrong ? "Its address ends in /v1 on most servers." : "";
  return [`The model's server answers ${status}.`, reason, hint].filter(Boolean).join(" ");
}

/** The error that the app knows. A wrong key is a fault of the desk, never of the user's login. */
export function refusalOf(status: number, text: string): Refusal {
  const { code, type } = faultIn(text);
  const isUsedUp = status === 402 || usedUp.some((one) => one === code || one === type);
  if (isUsedUp) return new Refusal(402, codes.balanceUsedUp, "语言模型的余额不足");
  if (status === 429) return new Refusal(429, codes.rateLimited, "语言模型太忙，请稍后再试");
  return unusable;
}
