import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";

/** Says at once what can't be done with a shared picture: the title is what the screen reader begins with. */
export function SharedPicturePage() {
  return <ScreenFrame title="还不能识别分享来的图片">{null}</ScreenFrame>;
}
