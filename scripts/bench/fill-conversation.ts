/*
 * Gives the app a long conversation by writing rows straight into its database. The app is opened
 * once, so that its log tells where the database lies; then the rows and photos are written from
 * within the page, and a reload makes the app start with them. At the end another tab is chosen,
 * which leaves the chat for the caller to open.
 */
import type { Page } from "playwright";
import type { Bench } from "./measurement.ts";

type Filling = { readonly texts: number; readonly photos: number };

/**
 * Only the beginning of the button's label must match, up to the full-width comma; what follows
 * may change. The name goes into the expression as it is, so it must not hold special characters.
 */
export const openTab = (page: Page, name: string) =>
  page.getByRole("button", { name: new RegExp(`^${name}，`) }).click();

/** The chat with so much in it, not yet opened since the app has started. */
export async function openFilledApp({ openApp }: Bench, filling: Filling) {
  const page = await openApp();
  await openTab(page, "对话");
  // Waits until the app has logged that its first messages are loaded, so that the new rows don't
  // get in the way of that.
  await page.waitForFunction(() => window.phone!.log.some((line) => line.includes("初始消息加载完成")));
  await fillConversation(page, filling);
  await page.reload();
  await openTab(page, "识别");
  return page;
}

/** Puts what many days would bring into the signed-in user's conversation. The app finds it when it starts anew. */
function fillConversation(page: Page, filling: Filling) {
  return page.evaluate(async ({ texts, photos }) => {
    const { platform, log } = window.phone!;
    const { databases, files } = platform;
    // The first line that names a path wins. The log must therefore still hold the lines from the
    // app's start.
    const path = log.map((line) => /数据库路径 - (.*)$/.exec(line)?.[1]).find(Boolean)!;
    const canvas = new OffscreenCanvas(360, 640);
    const brush = canvas.getContext("2d")!;
    // Messages lie one second apart and end just before now: of 10,000, the oldest is 10,000
    // seconds old and the newest one second.
    const begin = Date.now() - (texts + photos) * 1000;
    // The conversation may exist already; then the insertion is ignored and its row stays as it
    // is.
    const statements: Parameters<typeof databases.transact>[1][number][] = [
      { sql: "INSERT OR IGNORE INTO t_conversations (id, created_at, updated_at) VALUES ('default', 0, 0)" },
    ];
    for (let at = 0; at < texts + photos; at++) {
      // The id is the message's time in milliseconds, so ids are distinct and rise with age
      // falling. The same number fills both time columns.
      const id = String(begin + at * 1000);
      const photo = at < texts ? null : `${files.documentsDirectory}/bench/${at}.jpg`;
      if (photo) {
        brush.fillStyle = `hsl(${at * 7} 80% 50%)`;
        brush.fillRect(0, 0, 360, 640);
        await files.write(photo, await canvas.convertToBlob({ type: "image/jpeg" }));
      }
      const type = photo ? "multipart/mixed; boundary=text-image" : "text/plain";
      statements.push(
        {
          sql: `INSERT INTO t_messages (id, conversation_id, role, content_type, message_type, is_completed, created_at,
            updated_at) VALUES (?, 'default', 0, ?, 'human', 1, ?, ?)`,
          values: [id, type, Number(id), Number(id)],
        },
        {
          sql: "INSERT INTO t_message_parts (message_id, part_index, part_type, content, file_path) VALUES (?, 0, ?, ?, ?)",
          values: [id, photo ? "image/*" : "text/plain", photo ? null : `第${at}句话`, photo],
        },
      );
    }
    // Runs after the loop, when all photos are written, so no row names a file that is still to
    // come.
    await databases.transact({ path, schema: [] }, statements);
  }, filling);
}
