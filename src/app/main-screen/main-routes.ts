import type { AppRouteDefinition } from "../../core/routes/app-route-registry.ts";

const journeyTypes = ["walking", "transit", "driving"];

/** The ways into the tabs themselves. The recognition tab brings its own for what it holds. */
export const mainRoutes: readonly AppRouteDefinition[] = [
  { path: "recognition" },
  { path: "chat", intentAlias: "open_chat", label: "对话" },
  { path: "chat/recognizeLatestPhoto", intentAlias: "recognize_latest_photo" },
  { path: "chat/recognizeAlbumPhoto", intentAlias: "recognize_album_photo", label: "手机相册" },
  { path: "settings", intentAlias: "open_settings", label: "设置" },
  {
    path: "navigation",
    intentAlias: "open_navigation",
    actions: {
      calculate_routes: {
        params: {
          origin: { required: false },
          destination: { required: true },
          journey_type: { required: false, check: (type) => journeyTypes.includes(type) },
        },
      },
      search_nearby: { params: { query: { required: true } } },
      get_current_location: { params: {} },
    },
    label: "导航",
  },
];
