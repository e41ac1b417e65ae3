import type { Measurement } from "../measurement.ts";

/** What a phone loads until its first screen stands, as it comes over the wire. */
const firstScreen: Measurement = async ({ openPage }) => {
  // With these the app takes it for a real phone, and leaves the simulated parts out.
  const page = await openPage({ hasTouch: true, isMobile: true });
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Network.enable");
  const kinds = new Map<string, string>();
  const sizes = new Map<string, number>();
  devTools.on("Network.requestWillBeSent", ({ requestId, type }) => kinds.set(requestId, type ?? "Other"));
  devTools.on("Network.loadingFinished", ({ requestId, encodedDataLength }) => sizes.set(requestId, encodedDataLength));
  await page.goto("/");
  await page.getByRole("button").first().waitFor();
  // What is fetched ahead for other screens begins two seconds later.
  const begun = [...kinds];
  await page.waitForLoadState("networkidle");
  const kilobytes = (isCounted: (kind: string) => boolean) =>
    begun.reduce((sum, [id, kind]) => sum + (isCounted(kind) ? (sizes.get(id) ?? 0) : 0), 0) / 1000;
  return [
    ["scripts over the wire", kilobytes((kind) => kind === "Script"), "kB"],
    ["everything over the wire", kilobytes(() => true), "kB"],
  ];
};
export default firstScreen;
