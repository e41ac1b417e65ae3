import type { WalkNaviController } from "../../../platform/map/guide/walk-navi-controller.ts";
import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { NavigationVisibility } from "../commands/engine-state.ts";
import type { Journey } from "../journey/journey.ts";
import type { WalkingPlanner } from "../walk/walking-planner.ts";
import type { EngineInputRecord } from "./engine-input-record.ts";

/** Leads along one journey, segment after segment. It tells what is to be known, and speaks nothing itself. */
export interface NavigationEngine {
  /** Commands in their order, from the first segment's start on. Returns the way to stop. */
  onCommand(hear: (command: GuidanceCommand) => void): () => void;
  /** The present walk, for whoever looks into the guidance; nothing on a ride. */
  readonly walkingPlanner: WalkingPlanner | undefined;
  /** What came in from the map SDK and the sensors. Costs nothing while nobody listens. */
  onInput(hear: (record: EngineInputRecord) => void): () => void;

  startSession(journey: Journey): Promise<void>;
  /** Over when nothing runs any more: no sensor, no timer, no navigation mode. */
  stopNavigation(): Promise<void>;
  setEngineVisibility(visibility: NavigationVisibility): void;

  /**
   * The same command as it stands at this moment, with the distance of now. Nothing when its place lies behind, or it has
   * been overtaken in another way.
   */
  renew(command: GuidanceCommand): GuidanceCommand | undefined;
  /** What the user has to know now: the next turn or crossing and its distance, else the metres ahead. */
  presentInstruction(): GuidanceCommand | undefined;
  /** The voice has come to the end of this command's sentence: a hint is repeated some seconds after it was heard. */
  sentenceEnded(command: GuidanceCommand): void;

  /** Each names the segment that it is meant for, and does nothing when that is over. */
  confirmTransfer(segmentIndex: number): void;
  completeSegment(segmentIndex: number): void;
  completeTransitSegment(segmentIndex: number): void;
  manualArrival(): void;
  selectTransitAlternative(segmentIndex: number, alternativeIndex: number): void;

  /**
   * The guide of the view that shows the present walk: it leads, and what it reports is heard here. Forgotten with its
   * segment. Whoever shows it hears whether there is a way.
   */
  attachGuide(controller: WalkNaviController, hearRoute: (isFound: boolean) => void): void;
  /** A route that was asked for couldn't be had. */
  onRouteFailure(): void;
}
