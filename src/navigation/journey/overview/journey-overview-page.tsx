import { useEffect, useState } from "react";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { PillButton } from "../../../ui/pieces/pill-button.tsx";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";
import { useJourney } from "../use-journey.ts";
import styles from "./journey-overview-page.module.css";
import { PresentSegment } from "./present-segment.tsx";
import { SegmentList } from "./segment-list.tsx";

/** A journey under way, to look through: this leg, and all of them. It lives with the journey's own page. */
export function JourneyOverviewPage({ args: { bloc }, close }: PageProps<{ readonly bloc: JourneyBloc }>) {
  const [isWhole, setWhole] = useState(false);
  const hasEnded = useJourney(bloc, ({ status }) => status === "ended");
  useEffect(() => {
    if (hasEnded) close();
  }, [hasEnded, close]);
  return (
    <ScreenFrame title="路线全览">
      <div className={styles["tabs"]}>
        <PillButton label="当前路段" selected={!isWhole} onPress={() => setWhole(false)} />
        <PillButton label="全程" selected={isWhole} onPress={() => setWhole(true)} />
      </div>
      {isWhole ? <SegmentList bloc={bloc} /> : <PresentSegment bloc={bloc} />}
    </ScreenFrame>
  );
}
