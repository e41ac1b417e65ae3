import type { OpenSubPage } from "../../modes/recognition-sub-page.ts";
import { photoServices } from "../photo-services.ts";
import { ImageRecognitionScreen } from "./image-recognition-screen.tsx";

export const openSubPage: OpenSubPage = (surroundings) => {
  const services = photoServices(surroundings);
  return ({ tab }) => <ImageRecognitionScreen tab={tab} services={services} />;
};
