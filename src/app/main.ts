import "../ui/theme.css";

const address = new URLSearchParams(location.search);

/** A desk has a wide window and a fine pointer; whoever holds a phone gets the app alone. */
const isDesk = matchMedia("(min-width: 900px) and (pointer: fine)").matches;

async function open() {
  if (!isSecureContext) return (await import("./insecure-page.ts")).showInsecurePage();
  if (address.get("phone") === "simulated")
    return (await import("./run-on-simulated-phone.ts")).runOnSimulatedPhone(address);
  if (isDesk) return (await import("../platform/simulated/desk/desk.tsx")).showDesk(address);
  const [{ createBrowserPlatform }, { runApp }] = await Promise.all([
    import("../platform/browser/browser-platform.ts"),
    import("./run-app.tsx"),
  ]);
  await runApp(await createBrowserPlatform());
}

await open();
