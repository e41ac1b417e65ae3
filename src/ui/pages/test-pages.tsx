import { StrictMode, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { onTestFinished } from "vitest";
import { AppInFront } from "../../core/app-in-front.ts";
import type { Platform } from "../../platform/platform.ts";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { LiveAnnouncer } from "../live-announcer.ts";
import { UiServicesProvider, type UiServices } from "./page-context.ts";
import { PageStackView, type PageTable } from "./page-stack-view.tsx";
import { PageStack } from "./page-stack.ts";

type Surroundings = Partial<Pick<UiServices, "pages" | "announcer">> & {
  readonly phone?: SimulatedPhone;
  /** The phone's, unless a test plays a part of it. */
  readonly platform?: Platform;
  /** What stands around the pages. */
  readonly frame?: (pages: ReactNode) => ReactNode;
};

/** Shows a few pages on a test phone until the test ends; the first one stands at once. */
export async function showPages(table: PageTable, { frame = (pages) => pages, ...given }: Surroundings = {}) {
  const phone = given.phone ?? (await createTestPhone());
  const { platform = phone.platform } = given;
  const app = new AppInFront(platform.system);
  const pages = given.pages ?? new PageStack(Object.keys(table)[0]!, [], app);
  const ui = { pages, app, announcer: given.announcer ?? new LiveAnnouncer(), platform };
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  const close = () => root.unmount();
  onTestFinished(() => {
    close();
    // Announcements and notes stand beside the app.
    document.body.replaceChildren();
  });
  root.render(
    <StrictMode>
      <UiServicesProvider value={ui}>{frame(<PageStackView table={table} />)}</UiServicesProvider>
    </StrictMode>,
  );
  return { phone, pages, close };
}
