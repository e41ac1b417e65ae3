import type { FeatureModule } from "../ui/modules/feature-module.ts";
import { imagePreviewRoute } from "./preview/image-preview-route.ts";

export const chatModule: FeatureModule = {
  name: "chat",
  tab: "chat",
  routes: [imagePreviewRoute],
  agents: ["ChatAgent"],
  destinations: [
    { path: "chat", intentAlias: "open_chat", label: "对话", shakeAction: "openChat" },
    { path: "chat/recognizeLatestPhoto", intentAlias: "recognize_latest_photo", label: "手机相册" },
    {
      path: "chat/recognizeAlbumPhoto",
      intentAlias: "recognize_album_photo",
      label: "手机相册",
      shakeAction: "openPhotoAlbum",
    },
  ],
  load: () => import("./open-chat.tsx"),
};
