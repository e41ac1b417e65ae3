import type { RefObject } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { print } from "../../core/print.ts";
import type { AppRouteTarget } from "../../core/routes/app-route-target.ts";
import { requestAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import type { PhotoInput } from "../photos/photo-input.ts";

/** Who tells what comes of the route. */
const tellsItself = "";

/** The way of who comes for a photo, by a link or a shake. Answers what they hear when it can't be had. */
export function usePhotoRoutes(input: PhotoInput, albumButton: RefObject<HTMLButtonElement | null>) {
  const { photos } = useUi().platform;
  // After the focus that everybody gets who comes from outside.
  const afterArrival = (act: () => void) => void requestAnimationFrame(act);
  const goToButton = () => requestAccessibilityFocus(albumButton.current);
  return ({ segments: [segment] }: AppRouteTarget) => {
    if (segment === undefined) return undefined;
    print(() => `AiChatScreen: handleRoute segment=${segment}`);
    if (segment === "recognizeLatestPhoto") {
      if (input.isBusy) return translateKey("A00166");
      if (photos.newest) {
        void input.recognizeLatestPhoto();
        return tellsItself;
      }
      afterArrival(goToButton);
      return "浏览器看不到相册，请自己选一张";
    }
    if (segment === "recognizeAlbumPhoto") {
      if (input.isBusy) return translateKey("A00166");
      if (!photos.isReadyToPick) {
        afterArrival(goToButton);
        return "请按“从相册选照片”";
      }
      const { promise: isOpened, resolve } = Promise.withResolvers<boolean>();
      afterArrival(() => {
        goToButton();
        void input.pickAlbumImage();
        resolve(input.isAllowed());
      });
      return isOpened.then((isAllowed) => (isAllowed ? undefined : tellsItself));
    }
    return print(() => `AiChatScreen: 未知子路由 segment=${segment}，忽略`);
  };
}
