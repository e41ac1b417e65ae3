import { useEffect } from "react";
import type { Tab, TabPageProps } from "../../ui/tabs/tab-page.ts";
import type { JourneyHost } from "../setting-out/journey-host.ts";
import { JourneyPage, type JourneyPageServices } from "./journey-page.tsx";

/** Shows journeys over the navigation tab's page. A new one takes the place of the last. */
export function useJourneyHost({ subPages }: Tab, host: JourneyHost, services: JourneyPageServices) {
  useEffect(() => {
    if (!subPages) return;
    const close = () => subPages.close();
    return host.attach(
      (journey) =>
        subPages.open(function JourneyTab({ tab }: TabPageProps) {
          return <JourneyPage tab={tab} journey={journey} services={services} onEnded={close} />;
        }),
      subPages,
    );
  }, [subPages, host, services]);
}
