import type { ReactNode } from "react";
import { useUi } from "../../../ui/pages/page-context.ts";
import { CyclingChoice } from "../../../ui/pieces/cycling-choice.tsx";
import type { TransitInfo } from "../../guidance/journey/transit-info.ts";
import type { JourneyBloc } from "../journey-bloc.ts";
import { useJourney } from "../use-journey.ts";
import { BusLineSheet, type LineQuestion } from "./bus-line-sheet.tsx";
import { lineText } from "./ride-texts.ts";

type LineChoiceProps = {
  bloc: JourneyBloc;
  segmentIndex: number;
  ride: TransitInfo;
  label: string;
  children: ReactNode;
};

/** Another line for a ride that has several: by swiping up and down, or from a list. */
export function LineChoice({ bloc, segmentIndex, ride, label, children }: LineChoiceProps) {
  const { pages, announcer } = useUi();
  const chosen = useJourney(bloc, ({ selectedBusLines }) => selectedBusLines.get(segmentIndex) ?? 0);
  const lines = (ride.alternatives ?? []).map(lineText);
  const take = (lineIndex: number) => bloc.add({ type: "BusLineSelected", segmentIndex, lineIndex });
  const ask = async () => {
    const question: LineQuestion = { lines, chosen };
    const line = await pages.openDialog<LineQuestion, number>("BusLineSheet", BusLineSheet, question);
    if (line === undefined || line === chosen) return;
    take(line);
    announcer.announce(`已选择${lines[line]}`);
  };
  return (
    <CyclingChoice
      label={label}
      options={lines.map((line) => `搭乘${line}`)}
      selectedIndex={chosen}
      onSelect={take}
      onPress={() => void ask()}
    >
      {children}
    </CyclingChoice>
  );
}
