type WithMetadata = { readonly metadata?: Readonly<Record<string, unknown>> | undefined };

export type TextPart = WithMetadata & { readonly kind: "text"; readonly text: string };

export type ImagePart = WithMetadata & {
  readonly kind: "image";
  readonly imageUrl?: string | undefined;
  /** A picture on the phone. */
  readonly filePath?: string | undefined;
  readonly altText?: string | undefined;
  readonly width?: number | undefined;
  readonly height?: number | undefined;
  readonly format?: string | undefined;
};

export type FilePart = WithMetadata & {
  readonly kind: "file";
  readonly fileUri?: string | undefined;
  readonly filePath?: string | undefined;
  readonly filename?: string | undefined;
  readonly mimeType?: string | undefined;
};

export type JsonPart = WithMetadata & { readonly kind: "json"; readonly content: Readonly<Record<string, unknown>> };

export type MessagePart = TextPart | ImagePart | FilePart | JsonPart;

export function partTypeOf(part: MessagePart) {
  switch (part.kind) {
    case "text":
      return "text/plain";
    case "image":
      return "image/*";
    case "json":
      return "application/json";
    case "file":
      return part.mimeType ?? "file";
  }
}
