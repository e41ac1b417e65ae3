import { Listeners } from "../../platform/listeners.ts";
import type { WalkingStage } from "../guidance/commands/engine-state.ts";
import type { GuidanceCommand, GuidanceDetails, GuidanceType } from "../guidance/commands/guidance-command.ts";
import type { EngineInputRecord } from "../guidance/engine/engine-input-record.ts";
import type { NavigationEngine } from "../guidance/engine/navigation-engine.ts";
import type { WalkingPlanner } from "../guidance/walk/walking-planner.ts";

/** For tests: an engine that tells what it is told to, of a walker who goes on meanwhile. */
export class PlayedEngine implements NavigationEngine {
  readonly calls: string[] = [];
  /** Metres since the first command. */
  walked = 0;
  present: GuidanceCommand | undefined;
  /** What a start or a stop waits for. */
  starting = Promise.resolve();
  stopping = Promise.resolve();
  private readonly commands = new Listeners<GuidanceCommand>();

  onCommand = this.commands.add;
  readonly inputs = new Listeners<EngineInputRecord>();
  onInput = this.inputs.add;
  walkingPlanner: WalkingPlanner | undefined;

  /** A test names what it is about. */
  tell<Type extends GuidanceType>(type: Type, details: Partial<GuidanceDetails[Type]> & { stage?: WalkingStage } = {}) {
    const command = { type, later: () => command, ...details } as object as GuidanceCommand;
    this.commands.tell(command.dist ? this.at(command, command.dist + this.walked) : command);
  }

  renew(command: GuidanceCommand) {
    if (command.dist === undefined) return command.later ? command.later() : command;
    const dist = command.dist - this.walked;
    return dist < -10 ? undefined : this.at(command, dist);
  }

  private at = (command: GuidanceCommand, dist: number) => ({ ...(command as object), dist }) as GuidanceCommand;

  presentInstruction() {
    return this.present;
  }

  async startSession() {
    this.calls.push("start");
    await this.starting;
  }
  async stopNavigation() {
    this.calls.push("stop");
    await this.stopping;
  }
  setEngineVisibility = (visibility: string) => void this.calls.push(visibility);
  sentenceEnded() {}
  confirmTransfer() {}
  completeSegment() {}
  completeTransitSegment() {}
  manualArrival() {}
  selectTransitAlternative() {}
  attachGuide() {}
  onRouteFailure = () => void this.calls.push("no route");
}
