import type { MessageDelivery } from "./message-delivery.ts";
import { newMessageId } from "./message-id.ts";
import type { MessagePart, TextPart } from "./message-part.ts";

/** Stored by their place in this list. */
export const messageRoles = ["user", "agent", "system"] as const;
export type MessageRole = (typeof messageRoles)[number];

export const contentTypes = {
  text: "text/plain",
  /** A text, which may be empty, then pictures. */
  textAndImages: "multipart/mixed; boundary=text-image",
  /** A text for each page that was read, then the photo of the page. */
  document: "application/document",
} as const;

export type MessageFields = {
  readonly parts: readonly MessagePart[];
  readonly id?: string;
  readonly senderId?: string | undefined;
  readonly recipientId?: string | undefined;
  readonly metadata?: Readonly<Record<string, unknown>> | undefined;
  readonly contentType?: string | undefined;
};

/** What the user, an agent or the system has said. */
export class ChatMessage {
  readonly id: string;
  /** Set when the message is sent. */
  senderId: string | undefined;
  recipientId: string | undefined;
  /** A new list whenever a streamed reply has grown. */
  parts: readonly MessagePart[];
  readonly metadata: Readonly<Record<string, unknown>> | undefined;
  readonly contentType: string;
  delivery: MessageDelivery | undefined;
  /** Deleted or taken back: it is neither saved nor shown again. */
  withdrawn = false;

  constructor(
    readonly role: MessageRole,
    fields: MessageFields,
  ) {
    this.id = fields.id ?? newMessageId();
    this.senderId = fields.senderId;
    this.recipientId = fields.recipientId;
    this.parts = fields.parts;
    this.metadata = fields.metadata;
    this.contentType = fields.contentType ?? contentTypes.text;
  }
}

export class HumanMessage extends ChatMessage {
  constructor(fields: MessageFields) {
    super("user", fields);
  }
}

export class SystemMessage extends ChatMessage {
  constructor(fields: MessageFields) {
    super("system", fields);
  }
}

/** All texts of a message, one a line. */
export function joinResultTexts({ parts }: Pick<ChatMessage, "parts">) {
  return parts
    .filter((part): part is TextPart => part.kind === "text")
    .map(({ text }) => text)
    .join("\n");
}
