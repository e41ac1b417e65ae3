import type { Announcer } from "../core/announcer.ts";

/** One live region for the whole app. An open dialog leaves it in reach, because of its mark. */
export class LiveAnnouncer implements Announcer {
  // A region that comes with its first text is often not read: it stands from the start.
  private readonly region = makeRegion();

  announce(text: string) {
    // A node of its own for each text: the same text twice is read twice, and two texts at once are both read.
    const line = document.createElement("div");
    line.textContent = text;
    this.region.append(line);
    setTimeout(() => line.remove(), 7000);
  }
}

function makeRegion() {
  const region = document.createElement("div");
  region.dataset["liveAnnouncer"] = "true";
  region.setAttribute("role", "log");
  region.setAttribute("aria-live", "assertive");
  region.setAttribute("aria-relevant", "additions");
  region.className = "visually-hidden";
  document.body.append(region);
  return region;
}
