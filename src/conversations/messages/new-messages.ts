import { AgentMessage } from "./agent-message.ts";
import { contentTypes, HumanMessage } from "./chat-message.ts";
import type { MessagePart } from "./message-part.ts";

const textPart = (text: string): MessagePart => ({ kind: "text", text });
const imagePart = (filePath: string): MessagePart => ({ kind: "image", filePath });

export const userTextMessage = (text: string) => new HumanMessage({ parts: [textPart(text)] });

/** The user's photos, with a text that may be empty. */
export const sendTextAndImagesMessage = (text: string, imagePaths: readonly string[]) =>
  new HumanMessage({ contentType: contentTypes.textAndImages, parts: [textPart(text), ...imagePaths.map(imagePart)] });

/** A reply; without a text when it is still to be streamed. */
export const agentTextMessage = (text = "") => new AgentMessage({ kind: "interaction", parts: [textPart(text)] });

export const beginAgentArtifactMessage = (imagePaths: readonly string[]) =>
  new AgentMessage({
    kind: "artifact",
    contentType: contentTypes.textAndImages,
    parts: [textPart(""), ...imagePaths.map(imagePart)],
  });

/** The pages of a document that was read, and its photo. */
export const makeDocumentMessage = (pages: readonly string[], photoPath: string) =>
  new AgentMessage({
    kind: "artifact",
    speak: false,
    contentType: contentTypes.document,
    parts: [...pages.map(textPart), { kind: "file", mimeType: "image/jpeg", filePath: photoPath }],
  });

/** Spoken, but never kept in the conversation. */
export const newExploreReplyMessage = () => new AgentMessage({ kind: "notification", parts: [textPart("")] });
