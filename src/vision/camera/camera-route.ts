import { pageRoute } from "../../core/page-route.ts";

export const cameraRoute = pageRoute("/camera");
