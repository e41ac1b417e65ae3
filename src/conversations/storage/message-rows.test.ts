import { expect, test } from "vitest";
import { AgentMessage } from "../messages/agent-message.ts";
import { HumanMessage } from "../messages/chat-message.ts";
import type { MessagePart } from "../messages/message-part.ts";
import { agentTextMessage } from "../messages/new-messages.ts";
import { messageFromRow, messageToRow, partFromRow, partToRow } from "./message-rows.ts";

const documents = "/data/app/files";
const stored = (part: MessagePart) => partToRow("1", 0, part, documents);

test.each<{ name: string; part: MessagePart; back?: MessagePart }>([
  { name: "text with metadata", part: { kind: "text", text: "你好", metadata: { page: 1 } } },
  { name: "json", part: { kind: "json", content: { a: [1] } } },
  {
    name: "the photo of a document",
    part: { kind: "file", mimeType: "image/jpeg", filePath: "/data/app/files/1.jpg" },
  },
  { name: "a text file", part: { kind: "file", mimeType: "text/plain", filePath: "/sdcard/a.txt" } },
  { name: "a file without a type", part: { kind: "file", fileUri: "content://1", filename: "a" } },
  {
    name: "a picture with a file and an address",
    part: { kind: "image", filePath: "/data/app/files/1.jpg", imageUrl: "https://gone/1.jpg", width: 3 },
    back: { kind: "image", filePath: "/data/app/files/1.jpg", width: 3 },
  },
])("$name comes back", ({ part, back = part }) => {
  expect(partFromRow(stored(part), documents)).toEqual(back);
});

test.each([
  ["/data/app/files/chat/1.jpg", "chat/1.jpg", "/data/app/files/chat/1.jpg"],
  ["/data/app/files-old/1.jpg", "/data/app/files-old/1.jpg", "/data/app/files-old/1.jpg"],
  ["/var/old/Documents/chat/1.jpg", "/var/old/Documents/chat/1.jpg", "/data/app/files/chat/1.jpg"],
  ["/sdcard/x.jpg", "/sdcard/x.jpg", "/sdcard/x.jpg"],
])("%s is stored as %s and read as %s", (filePath, inRow, back) => {
  const row = stored({ kind: "image", filePath });
  expect(row.file_path).toBe(inRow);
  expect(partFromRow(row, documents)).toMatchObject({ filePath: back });
});

test("rows of other times: unknown types, a wrong role, metadata that can't be read", () => {
  const row = messageToRow(agentTextMessage("好"), "default");
  const human = messageFromRow({ ...row, message_type: "human", metadata: "{broken", content_type: null }, []);
  expect(human).toBeInstanceOf(HumanMessage);
  expect(human).toMatchObject({ role: "user", contentType: "text/plain", metadata: undefined });
  const plain = messageFromRow({ ...row, message_type: "later" }, []);
  expect(plain).not.toBeInstanceOf(AgentMessage);
  expect(plain.role).toBe("agent");
  const markdown = { ...stored({ kind: "text", text: "# 好" }), part_type: "text/markdown" };
  expect(partFromRow(markdown, documents)).toMatchObject({ kind: "text", text: "# 好" });
});
