import type { OpenSubPage } from "../../modes/recognition-sub-page.ts";
import { photoServices } from "../photo-services.ts";
import { ExploreScreen } from "./explore-screen.tsx";

export const openSubPage: OpenSubPage = (surroundings) => {
  const services = photoServices(surroundings);
  return ({ tab }) => <ExploreScreen tab={tab} services={services} />;
};
