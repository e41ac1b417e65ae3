import { useState } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { joinResultTexts } from "../../conversations/messages/chat-message.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { imagePreviewRoute } from "../preview/image-preview-route.ts";
import { preferHdImage } from "./message-actions.ts";
import { MessageBubble } from "./message-bubble.tsx";
import { MessagePicture } from "./message-picture.tsx";
import type { RenderedMessage } from "./shown-message.ts";
import { TextMessageRenderer } from "./text-message-renderers.tsx";

export const UserImageMessageRenderer = (props: RenderedMessage) => <PictureWithText {...props} isOwn />;
export const ImageMessageRenderer = (props: RenderedMessage) => <PictureWithText {...props} isOwn={false} />;

/** The first picture, and below it what was said with it. Each is a stop of its own. */
function PictureWithText({ isOwn, ...props }: RenderedMessage & { isOwn: boolean }) {
  const { message, parts, actions } = props;
  const { pages, platform } = useUi();
  const [fault, setFault] = useState<string>();
  const picture = parts.find((part) => part.kind === "image");
  if (!picture) return <TextMessageRenderer {...props} />;
  const { imageUrl, filePath } = picture;
  const preview = () => {
    if (imageUrl) void pages.open(imagePreviewRoute, { imageUrl, isUrl: true });
    else if (filePath) {
      void pages.open(imagePreviewRoute, { imagePath: preferHdImage(platform.files, filePath), isUrl: false });
    }
  };
  const name = translateKey(isOwn ? "A00063" : "A00064");
  return (
    <>
      <MessageBubble
        message={message}
        actions={actions}
        saves={picture}
        label={fault ? `${name}，${fault}` : name}
        onTap={imageUrl || filePath ? preview : undefined}
      >
        <MessagePicture picture={picture} isOwn={isOwn} fault={fault} onFault={setFault} />
      </MessageBubble>
      {joinResultTexts({ parts }).trim() !== "" && <TextMessageRenderer {...props} />}
    </>
  );
}
