import type { Announcer } from "../../core/announcer.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { AgentMessage } from "../../conversations/messages/agent-message.ts";
import type { ChatMessage } from "../../conversations/messages/chat-message.ts";
import { toHdImagePath } from "../../conversations/messages/image-file-variants.ts";
import type { ImagePart } from "../../conversations/messages/message-part.ts";
import type { ImageSaverService } from "../../conversations/photos/image-saver-service.ts";
import type { Platform } from "../../platform/platform.ts";
import type { Files } from "../../platform/stores/files.ts";
import { requestAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { showSnackBar } from "../../ui/pieces/snack-bar.ts";
import { placeToGoOn } from "./place-to-go-on.ts";

type Surroundings = {
  readonly announcer: Announcer;
  readonly platform: Pick<Platform, "files" | "links">;
  readonly album: Pick<ImageSaverService, "saveImageFile">;
  /** The assistant's voice. */
  readonly silence: () => void;
  /** Ends once the message is deleted, or fails. */
  readonly remove: (message: ChatMessage) => Promise<void>;
};

export const preferHdImage = (files: Pick<Files, "exists">, path: string) => {
  const sharp = toHdImagePath(path);
  return files.exists(sharp) ? sharp : path;
};

/** What can be done with a message. Each result is told once, when it is there. */
export class MessageActions {
  constructor(private readonly surroundings: Surroundings) {}

  /** Whoever reads an answer by themselves needs nobody to go on reading it to them, but for what is still to come. */
  readByHand = (message: ChatMessage) => {
    if (!(message instanceof AgentMessage && message.streaming)) this.surroundings.silence();
  };

  copyMessageText = async (text: string) => {
    try {
      await this.surroundings.platform.links.copyText(text);
      this.tell("已复制");
    } catch (error) {
      print(() => `MessageActions: 复制失败: ${printed(error)}`);
      this.tell("复制失败，请重试", true);
    }
  };

  saveMessageImage = async ({ filePath }: ImagePart) => {
    const { platform, album } = this.surroundings;
    if (!filePath) return this.tell("无法获取图片路径", true);
    const path = preferHdImage(platform.files, filePath);
    if (!platform.files.exists(path)) return this.tell("原图片文件不存在", true);
    if (await album.saveImageFile(path)) this.tell("图片已成功保存到相册");
    else this.tell("图片保存失败", true);
  };

  /** The screen reader goes on from where the message stood. */
  deleteMessage = async (message: ChatMessage, element: HTMLElement | null) => {
    const goOn = placeToGoOn(element);
    try {
      await this.surroundings.remove(message);
    } catch (error) {
      print(() => `MessageActions: 删除失败: ${printed(error)}`);
      return this.tell("删除失败，请重试", true);
    }
    this.tell("已删除");
    const { activeElement } = document;
    // Whoever has gone on meanwhile stays there.
    if (!activeElement || activeElement === document.body) requestAccessibilityFocus(goOn());
  };

  private tell(text: string, isFailure = false) {
    showSnackBar(this.surroundings.announcer, text, { duration: 2000, isFailure });
  }
}
