import { useState } from "react";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import type { PreviewedTrip } from "../preview-route.ts";
import type { PreviewServices } from "../preview-services.ts";
import { SetOutButton } from "../set-out-button.tsx";
import { SegmentList } from "./segment-list.tsx";

type RouteDetailScreenProps = PageProps<PreviewedTrip> & { services: PreviewServices };

/** A trip by bus and metro, leg by leg. It begins with the first line of each ride, whichever one reads about here. */
export function RouteDetailScreen({ args: { journey, startName }, services }: RouteDetailScreenProps) {
  const [chosenLines, setChosenLines] = useState<ReadonlyMap<number, number>>(new Map());
  return (
    <ScreenFrame title="路线详情" footer={<SetOutButton journey={journey} services={services} />}>
      <SegmentList
        journey={journey}
        startName={startName}
        chosenLines={chosenLines}
        onLineChosen={(leg, line) => setChosenLines((lines) => new Map([...lines, [leg, line]]))}
      />
    </ScreenFrame>
  );
}
