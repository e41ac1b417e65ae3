import type { Page } from "playwright";
import type { DatabaseFile } from "../../../src/platform/stores/databases.ts";
import { answerPhotosAtOnce, tapForWords } from "../photo.ts";
import { least, repeat, type Measurement } from "../measurement.ts";

const messages = 10_000;
const chatTab = (page: Page) => page.getByRole("button", { name: /^对话，4之/ });

/** Asks one question, and fills the conversation with copies of it, a minute apart. */
async function fillConversation(page: Page) {
  await page.evaluate(() => {
    const { databases } = window.phone!.platform;
    const transact = databases.transact.bind(databases);
    databases.transact = (file, statements) => {
      Object.assign(window, { conversationFile: file });
      return transact(file, statements);
    };
  });
  await chatTab(page).click();
  await page.getByRole("button", { name: "切换到键盘输入" }).click();
  await page.getByRole("textbox").fill("前面有什么？");
  await page.keyboard.press("Enter");
  await page.waitForFunction(() => window.phone!.log.some((line) => line.includes("流式数据完成")));
  await page.evaluate(async (count) => {
    const { conversationFile: file } = window as unknown as { conversationFile: DatabaseFile };
    const { databases } = window.phone!.platform;
    const [columns] = await databases.transact(file, [{ sql: "SELECT * FROM t_messages LIMIT 1" }]);
    const others = Object.keys(columns!.rows[0]!).filter((name) => !["id", "created_at"].includes(name));
    const numbers = `WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < ${count})`;
    const first = "(SELECT * FROM t_messages ORDER BY created_at LIMIT 1)";
    await databases.transact(file, [
      {
        sql: `${numbers} INSERT INTO t_messages (id, created_at, ${others.join()})
          SELECT CAST(id - n * 60000 AS TEXT), created_at - n * 60000, ${others.join()} FROM number, ${first}`,
      },
      {
        sql: `INSERT INTO t_message_parts (message_id, part_index, part_type, content)
          SELECT id, 0, 'text', '这是第' || id || '条消息，里面有几句话。' FROM t_messages
          WHERE id NOT IN (SELECT message_id FROM t_message_parts)`,
      },
    ]);
  }, messages);
}

/** Milliseconds until more messages stand there than before. */
const timeMessages = (page: Page, act: "chooses the tab" | "goes to the oldest") =>
  page.evaluate(async (way) => {
    // Those of a tab that lies behind are there but not to be seen.
    const isSeen = (message: Element) => message.checkVisibility({ visibilityProperty: true });
    const count = () => [...document.querySelectorAll("[data-message]")].filter(isSeen).length;
    const before = count();
    const began = performance.now();
    if (way === "chooses the tab") document.querySelector<HTMLElement>("[aria-label^=对话，4之]")!.click();
    else document.querySelector("[aria-label=对话记录]")!.scrollTop = -1e9;
    while (count() === before) await new Promise(requestAnimationFrame);
    return performance.now() - began;
  }, act);

const conversation: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await fillConversation(page);
  const comings = await repeat(5, async () => {
    await page.reload();
    await page.getByRole("heading", { level: 1 }).first().waitFor();
    // A photo goes into the conversation, too, and opens its database.
    await answerPhotosAtOnce(page, 1);
    await tapForWords(page);
    await page.waitForTimeout(2000);
    return timeMessages(page, "chooses the tab");
  });
  const olderOnes = await repeat(9, async () => {
    await page.waitForTimeout(300);
    return timeMessages(page, "goes to the oldest");
  });
  return [
    [`from the tab's choice to the newest of ${messages} messages`, least(comings), "ms"],
    ["from the oldest one that stands there to ten older ones, a wait of 300 ms included", least(olderOnes), "ms"],
  ];
};
export default conversation;
