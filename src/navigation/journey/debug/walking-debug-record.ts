import { Listeners } from "../../../platform/listeners.ts";
import type { GuidanceCommand } from "../../guidance/commands/guidance-command.ts";
import type { EngineInputRecord } from "../../guidance/engine/engine-input-record.ts";
import type { NavigationEngine } from "../../guidance/engine/navigation-engine.ts";
import type { PlannerSnapshot } from "../../guidance/walk/planner-snapshot.ts";
import type { JourneyBloc } from "../journey-bloc.ts";
import type { JourneyState } from "../journey-state.ts";

export const historyLength = 50;

export type PlannerEvent = { readonly time: Date; readonly command: GuidanceCommand };
export type PanelText = { readonly time: Date; readonly icon: string; readonly text: string };
export type LatestInputs = { [Kind in EngineInputRecord["kind"]]?: Extract<EngineInputRecord, { kind: Kind }> };

const kept = <Entry>(history: readonly Entry[], entry: Entry) => [...history, entry].slice(-historyLength);

/** What came in, what was decided and what was shown, as long as somebody looks. It changes nothing. */
export class WalkingDebugRecord {
  /** Counts the changes. */
  version = 0;
  readonly inputs: LatestInputs = {};
  /** Nothing on a ride. */
  snapshot: PlannerSnapshot | undefined;
  plannerEventHistory: readonly PlannerEvent[] = [];
  panelTextHistory: readonly PanelText[] = [];
  private shownText = "";
  private endings: (() => void)[] = [];
  private readonly changes = new Listeners<void>();

  constructor(
    private readonly engine: NavigationEngine,
    private readonly bloc: JourneyBloc,
  ) {}

  get journey() {
    return this.bloc.state;
  }

  subscribe = (listener: () => void) => this.changes.add(listener);

  open() {
    const walk = this.engine.walkingPlanner;
    this.snapshot = walk?.snapshot();
    this.shownText = this.journey.panelText;
    this.endings = [
      this.engine.onInput((record) => {
        Object.assign(this.inputs, { [record.kind]: record });
        this.changed();
      }),
      this.bloc.subscribe((state) => {
        this.keepPanelText(state);
        this.changed();
      }),
    ];
    if (walk) {
      const leave = walk.onDebug(({ timestamp: time, command, snapshot }) => {
        this.snapshot = snapshot;
        if (command.type !== "stateUpdated") {
          this.plannerEventHistory = kept(this.plannerEventHistory, { time, command });
        }
        this.changed();
      });
      this.endings.push(leave);
    }
    this.changed();
  }

  close() {
    for (const end of this.endings.splice(0)) end();
  }

  private keepPanelText({ panelText: text, panelIcon: icon }: JourneyState) {
    const isNew = text !== this.shownText;
    this.shownText = text;
    if (!isNew || text === "" || text === this.panelTextHistory.at(-1)?.text) return;
    this.panelTextHistory = kept(this.panelTextHistory, { time: new Date(), icon, text });
  }

  private changed() {
    this.version++;
    this.changes.tell();
  }
}
