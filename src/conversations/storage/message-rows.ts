import { jsonMap } from "../../core/configuration/safe-json-parser.ts";
import { AgentMessage, agentMessageTypes } from "../messages/agent-message.ts";
import {
  ChatMessage,
  HumanMessage,
  messageRoles,
  SystemMessage,
  type MessageFields,
} from "../messages/chat-message.ts";
import { partTypeOf, type MessagePart } from "../messages/message-part.ts";
import { fromStoredPath, toStoredPath } from "./stored-path.ts";

type Text = string | null;

/** A row of "t_messages". */
export type MessageRow = {
  id: string;
  conversation_id: string;
  role: number;
  sender_id: Text;
  recipient_id: Text;
  content_type: Text;
  message_type: Text;
  agent_message_type: number | null;
  is_completed: number | null;
  created_at: number;
  updated_at: number;
  metadata: Text;
};

/** A row of "t_message_parts", without its own number. */
export type PartRow = {
  message_id: string;
  part_index: number;
  part_type: string;
  content: Text;
  metadata: Text;
  image_url: Text;
  alt_text: Text;
  width: number | null;
  height: number | null;
  format: Text;
  file_path: Text;
  file_uri: Text;
  filename: Text;
  mime_type: Text;
};

export function messageToRow(message: ChatMessage, conversationId: string): MessageRow {
  const agentMessage = message instanceof AgentMessage ? message : undefined;
  const now = Date.now();
  return {
    id: message.id,
    conversation_id: conversationId,
    role: messageRoles.indexOf(message.role),
    sender_id: message.senderId ?? null,
    recipient_id: message.recipientId ?? null,
    content_type: message.contentType,
    message_type: messageTypeOf(message),
    agent_message_type: agentMessage ? agentMessageTypes.indexOf(agentMessage.kind) : null,
    is_completed: agentMessage?.streaming ? 0 : 1,
    created_at: /^\d+$/.test(message.id) ? Number(message.id) : now,
    updated_at: now,
    metadata: toJson(message.metadata),
  };
}

function messageTypeOf(message: ChatMessage) {
  if (message instanceof AgentMessage) return "agent";
  if (message instanceof HumanMessage) return "human";
  return message instanceof SystemMessage ? "system" : "message";
}

export function messageFromRow(row: MessageRow, parts: readonly MessagePart[]): ChatMessage {
  const fields: MessageFields = {
    id: row.id,
    parts,
    senderId: row.sender_id ?? undefined,
    recipientId: row.recipient_id ?? undefined,
    contentType: row.content_type ?? undefined,
    metadata: fromJson(row.metadata),
  };
  switch (row.message_type) {
    case "agent": {
      const message = new AgentMessage({ ...fields, kind: agentMessageTypes[row.agent_message_type ?? 0]! });
      if (row.is_completed === 0) message.startStreaming();
      return message;
    }
    case "human":
      return new HumanMessage(fields);
    case "system":
      return new SystemMessage(fields);
    default:
      return new ChatMessage(messageRoles[row.role]!, fields);
  }
}

export function partToRow(
  messageId: string,
  partIndex: number,
  part: MessagePart,
  documentsDirectory: string,
): PartRow {
  const image = part.kind === "image" ? part : undefined;
  const file = part.kind === "file" ? part : undefined;
  const filePath = image?.filePath ?? file?.filePath;
  return {
    message_id: messageId,
    part_index: partIndex,
    part_type: partTypeOf(part),
    content: part.kind === "text" ? part.text : part.kind === "json" ? toJson(part.content) : null,
    metadata: toJson(part.metadata),
    image_url: image?.imageUrl ?? null,
    alt_text: image?.altText ?? null,
    width: image?.width ?? null,
    height: image?.height ?? null,
    format: image?.format ?? null,
    file_path: filePath ? toStoredPath(filePath, documentsDirectory) : null,
    file_uri: file?.fileUri ?? null,
    filename: file?.filename ?? null,
    mime_type: file?.mimeType ?? null,
  };
}

export function partFromRow(row: PartRow, documentsDirectory: string): MessagePart {
  const metadata = fromJson(row.metadata);
  const filePath = row.file_path === null ? undefined : fromStoredPath(row.file_path, documentsDirectory);
  if (row.part_type === "image/*") {
    return {
      kind: "image",
      // The file is the picture; an address beside it may no longer answer.
      ...(filePath === undefined ? { imageUrl: row.image_url ?? "" } : { filePath }),
      altText: row.alt_text ?? undefined,
      width: row.width ?? undefined,
      height: row.height ?? undefined,
      format: row.format ?? undefined,
      metadata,
    };
  }
  // A photo has the type "image/jpeg": what names a file is one, whatever its type.
  const namesFile = filePath !== undefined || row.file_uri !== null;
  if (row.part_type === "application/json" && !namesFile) {
    return { kind: "json", content: fromJson(row.content) ?? {}, metadata };
  }
  if (namesFile || row.part_type === "file" || isDocumentPartType(row.part_type)) {
    return {
      kind: "file",
      filePath,
      fileUri: row.file_uri ?? undefined,
      filename: row.filename ?? undefined,
      mimeType: row.mime_type ?? (row.part_type === "file" ? undefined : row.part_type),
      metadata,
    };
  }
  return { kind: "text", text: row.content ?? "", metadata };
}

function isDocumentPartType(type: string) {
  return /^application\/|document|pdf|msword|excel|powerpoint|vnd\.ms-|vnd\.openxmlformats-/.test(type);
}

function toJson(value: Readonly<Record<string, unknown>> | undefined) {
  return value ? JSON.stringify(value) : null;
}

/** A text that can't be read costs the message its extras, not the whole conversation. */
function fromJson(text: Text) {
  if (text === null) return undefined;
  try {
    return jsonMap(JSON.parse(text));
  } catch {
    return undefined;
  }
}
