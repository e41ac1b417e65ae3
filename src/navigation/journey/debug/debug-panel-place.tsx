import { useState } from "react";
import { developerPart } from "../../../ui/modules/developer-part.tsx";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";

const LatePanel = developerPart(() =>
  import("./walking-debug-panel.tsx").then(({ WalkingDebugPanel }) => WalkingDebugPanel),
);

/** Closed, it is a button and nothing more. */
export function DebugPanelPlace({ bloc }: { bloc: JourneyBloc }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <PushButton aria-expanded={isOpen} onPress={() => setOpen(!isOpen)}>
        {isOpen ? "关闭调试面板" : "调试面板"}
      </PushButton>
      {isOpen && <LatePanel engine={bloc.engine} bloc={bloc} />}
    </>
  );
}
