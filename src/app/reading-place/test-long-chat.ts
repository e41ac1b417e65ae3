import { page } from "vitest/browser";
import { ConversationManagerV2 } from "../../conversations/conversation-manager-v2.ts";
import { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { HumanMessage } from "../../conversations/messages/chat-message.ts";
import { showTestApp } from "../test-app-page.ts";
import { until } from "../test-app.ts";

const minute = 60_000;
export const tenWords = "一二三四五六七八九十";

export const tab = (name: string) => page.getByRole("button", { name: new RegExp(`^${name}，4之`) });
export const scroller = () => document.querySelector<HTMLElement>("[aria-label=对话记录]")!;
export const rows = () => [...scroller().querySelectorAll<HTMLElement>("ul > li:has([data-message])")];
const frame = () => new Promise(requestAnimationFrame);
export const settled = async () => {
  for (let count = 0; count < 4; count++) await frame();
};

/** As a finger or a wheel does. */
export async function scrollBy(distance: number) {
  const list = scroller();
  const before = list.scrollTop;
  const ended = new Promise((resolve) => list.addEventListener("scrollend", resolve, { once: true }));
  list.dispatchEvent(new WheelEvent("wheel"));
  list.scrollBy({ top: distance });
  // An older engine takes its time until a scroll counts as over, and leads a screen reader only then.
  if (list.scrollTop !== before) await ended;
  await settled();
}

/** The whole app on its chat, with 70 messages of different lengths. */
export async function openLongChat() {
  const app = await showTestApp();
  const conversations = app.get(ConversationManagerV2);
  const now = Date.now();
  for (let index = 0; index < 70; index++) {
    const text = `${index}：${tenWords.repeat(1 + ((index * 7) % 12))}`;
    const fields = { id: String(now - (70 - index) * minute), parts: [{ kind: "text", text } as const] };
    const isAnswer = index % 2 === 1;
    await conversations.saveAgentReply(
      isAnswer ? new AgentMessage({ ...fields, kind: "interaction" }) : new HumanMessage(fields),
    );
  }
  await tab("对话").click();
  await until(() => rows().length >= 10);
  return { ...app, conversations };
}
