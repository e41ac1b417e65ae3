import { describe, expect, test } from "vitest";
import { AuthServiceV2 } from "../../account/login/auth-service-v2.ts";
import { UserAgent } from "../../agents/speaking/user-agent.ts";
import { until, wait } from "../test-app.ts";
import { openChat, quickAnswer, speakTo, type Chat } from "./test-chat-page.ts";

/** Slow enough for a busy machine to come between. */
const slowAnswer = { stream: { pieces: ["前面是一扇", "门。门是", "关着的", "。门上有字", "。"], pause: 1500 } };

const interruptions: Record<string, { interrupt: (chat: Chat) => unknown; textGoesOn?: boolean; says?: string[] }> = {
  "a second question": { interrupt: ({ ask }) => ask("还有呢？"), says: ["我现在只能说说照片里有什么。"] },
  "the user begins to speak": {
    interrupt: async ({ get, phone }) => {
      // The answer gives way before there is a recording.
      phone.setPermission("microphone", "denied");
      await speakTo(get(UserAgent));
    },
  },
  "the answer is deleted": {
    interrupt: ({ conversations, bloc }) => conversations.deleteMessageById(bloc.state.messages.at(-1)!.message.id),
  },
  "another user signs in": {
    interrupt: ({ get }) => get(AuthServiceV2).loginWithProvider("atauth"),
  },
  "the page is hidden": { interrupt: ({ show }) => show(false), textGoesOn: true },
  "the app goes to the background": { interrupt: ({ phone }) => phone.toBackground(), textGoesOn: true },
};

describe("an answer falls silent at once", () => {
  test.each(Object.entries(interruptions))("%s", async (_, { interrupt, textGoesOn, says = [] }) => {
    const chat = await openChat();
    const { phone, ask, addFault, texts, spoken, chatAgent, conversations } = chat;
    const user = conversations.currentConversation;
    phone.speechSpeed = 0.1;
    await addFault(slowAnswer);
    ask("前面是什么？");
    await until(() => phone.spoken.length === 1);
    await interrupt(chat);
    phone.speechSpeed = 20;
    await until(() => phone.spoken[0]!.state === "stopped");
    // By then the whole answer would have come.
    await wait(6000);
    await until(() => chatAgent.runningCommands.length === 0);
    expect(spoken().slice(1, says.length + 1)).toEqual(says);
    expect(spoken().filter((text) => /关着|有字/.test(text))).toEqual([]);
    await expect.poll(() => texts().some((text) => text.includes("有字"))).toBe(textGoesOn ?? false);
    if (conversations.currentConversation !== user) expect(texts()).toEqual([]);
  });

  test("interrupted before its first word, it leaves nothing, and the next question says so", async () => {
    const { ask, addFault, texts, answered, bloc, phone } = await openChat();
    await addFault({ stream: { silenceBefore: 5000 } });
    ask("前面是什么？");
    await until(() => phone.log.some((line) => /^Response: 200 .*v1\/chat$/.test(line)));
    await addFault(quickAnswer);
    ask("还有呢？");
    await answered();
    await expect.poll(texts).toEqual(["前面是什么？", "还有呢？", expect.stringContaining("还有呢")]);
    expect(bloc.state.error).toBeUndefined();
    const notice = phone.spoken.find(({ text }) => text === "上一个问题不再等回答，先回答新的问题");
    await expect.poll(() => notice?.state).toBe("done");
  });

  test("called off before its first word, the question stands in the field again, also on the next page", async () => {
    const { ask, addFault, bloc, openBloc, chatAgent, spoken } = await openChat();
    await addFault({ stream: { silenceBefore: 5000 } });
    ask("前面是什么？");
    await until(() => chatAgent.runningCommands.length > 0);
    bloc.add({ type: "WaitCancelled" });
    expect(bloc.state).toMatchObject({ isWaiting: false, draft: "前面是什么？" });
    await until(() => chatAgent.runningCommands.length === 0);
    await expect.poll(spoken).toEqual(["已取消"]);
    bloc.close();
    const next = openBloc();
    next.open();
    expect(next.state.draft).toBe("前面是什么？");
    next.close();
  });
});
