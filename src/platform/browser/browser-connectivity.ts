import type { ConnectionKind, Connectivity } from "../phone/connectivity.ts";

export class BrowserConnectivity implements Connectivity {
  /** A browser knows only whether there is a network: one counts as Wi-Fi. */
  async kinds(): Promise<ConnectionKind[]> {
    return [navigator.onLine ? "wifi" : "none"];
  }

  onChange(listener: (kinds: ConnectionKind[]) => void) {
    const tell = () => listener([navigator.onLine ? "wifi" : "none"]);
    addEventListener("online", tell);
    addEventListener("offline", tell);
    return () => {
      removeEventListener("online", tell);
      removeEventListener("offline", tell);
    };
  }
}
