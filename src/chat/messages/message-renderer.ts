import type { ComponentType } from "react";
import { contentTypes, type ChatMessage } from "../../conversations/messages/chat-message.ts";
import { DocumentMessageRenderer } from "./document-message-renderer.tsx";
import { ImageMessageRenderer, UserImageMessageRenderer } from "./image-message-renderers.tsx";
import type { RenderedMessage } from "./shown-message.ts";
import { PlainMessage, SystemTextMessageRenderer, TextMessageRenderer } from "./text-message-renderers.tsx";

/** By content type, those of one role alone with its name before it. */
const renderers = new Map<string, ComponentType<RenderedMessage>>([
  [contentTypes.text, TextMessageRenderer],
  [contentTypes.textAndImages, ImageMessageRenderer],
  [contentTypes.document, DocumentMessageRenderer],
  [`user:${contentTypes.textAndImages}`, UserImageMessageRenderer],
  [`system:${contentTypes.text}`, SystemTextMessageRenderer],
]);

/** A message of an unknown kind shows its text. */
export function lookupMessageRenderer({ role, contentType }: Pick<ChatMessage, "role" | "contentType">) {
  return renderers.get(`${role}:${contentType}`) ?? renderers.get(contentType) ?? PlainMessage;
}
