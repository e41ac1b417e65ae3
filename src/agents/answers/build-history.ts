import { contentTypes, joinResultTexts, type ChatMessage } from "../../conversations/messages/chat-message.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";
import { encodeBase64 } from "../../conversations/photos/encode-base64.ts";

type HistoryContent =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "image_url"; readonly image_url: { readonly url: string } };

export type HistoryEntry = {
  readonly role: "assistant" | "user";
  readonly content: string | readonly HistoryContent[];
};

/** What the cloud service is told of the conversation so far. Only the last messages with pictures keep them; all when 0. */
export async function buildHistory(
  messages: readonly ChatMessage[],
  keepImagesOfLast: number,
  files: Files,
): Promise<HistoryEntry[]> {
  const withImages = messages.filter(({ contentType }) => contentType === contentTypes.textAndImages);
  const kept = new Set(withImages.slice(-keepImagesOfLast));
  print(() => `图片消息过滤: 总计${withImages.length}条，保留${kept.size}条图片`);
  const history: HistoryEntry[] = [];
  let page = 1;
  for (const message of messages) {
    const role = message.role === "user" ? "user" : "assistant";
    const text = joinResultTexts(message);
    if (message.contentType === contentTypes.text) history.push({ role, content: text });
    else if (message.contentType === contentTypes.document && text) {
      history.push({ role: "assistant", content: `这是第${page++}页文档: ${text}` });
    } else if (message.contentType === contentTypes.textAndImages) {
      const images = kept.has(message) ? await imagesOf(message, files) : [];
      const hasImages = images.length > 0;
      history.push({ role, content: hasImages ? [{ type: "text", text }, ...images] : text || "描述一下这张图片" });
    }
  }
  return history;
}

async function imagesOf({ parts }: ChatMessage, files: Files) {
  const images: HistoryContent[] = [];
  for (const part of parts) {
    if (part.kind !== "image") continue;
    const url = part.imageUrl || (part.filePath && (await readImage(part.filePath, files)));
    if (url) images.push({ type: "image_url", image_url: { url } });
  }
  return images;
}

/** Nothing for a picture that is gone. */
async function readImage(path: string, files: Files) {
  if (!files.exists(path)) return undefined;
  try {
    return `data:image/jpeg;base64,${await encodeBase64(await files.blob(path))}`;
  } catch (error) {
    print(() => `读取图片文件失败: ${printed(error)}`);
    return undefined;
  }
}
