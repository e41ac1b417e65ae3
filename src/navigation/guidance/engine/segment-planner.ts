import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { NavigationVisibility } from "../commands/engine-state.ts";

/** Leads along one leg of a journey, walked or ridden. */
export interface SegmentPlanner {
  setVisibility(visibility: NavigationVisibility): void;
  /** What the user has to know now. */
  presentInstruction(): GuidanceCommand | undefined;
  /** For good: it tells nothing any more. */
  deactivate(): void | Promise<void>;
}
