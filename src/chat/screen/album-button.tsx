import { useRef } from "react";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { requestAccessibilityFocus, useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/pieces/push-button.tsx";
import { albumImageRecognitionRoute } from "../../vision/album/album-image-recognition-route.ts";

/** Whoever comes for a photo, by a link or a shake, goes on here: a browser shows its photos only after a touch. */
export function AlbumButton({ isLatestPhoto }: { isLatestPhoto: boolean }) {
  const { pages, platform } = useUi();
  const button = useRef<HTMLButtonElement>(null);
  useAccessibilityFocus(button);
  const pick = async () => {
    try {
      const imagePath = await platform.photos.pick();
      if (imagePath === undefined) return;
      await pages.open(albumImageRecognitionRoute, { imagePath, isLatestPhoto });
      await platform.files.delete(imagePath);
    } catch (error) {
      print(() => `AiChatScreen: 选择图片失败: ${printed(error)}`);
    } finally {
      requestAccessibilityFocus(button.current);
    }
  };
  return (
    <PushButton ref={button} onPress={() => void pick()}>
      从相册选照片
    </PushButton>
  );
}
