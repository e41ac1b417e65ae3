import { Icon } from "../../ui/icons/icon.tsx";
import { useUi } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import type { Journey } from "../guidance/journey/journey.ts";
import type { PreviewServices } from "./preview-services.ts";

/** Sets out on the way that the page shows. */
export function SetOutButton({ journey, services }: { journey: Journey; services: PreviewServices }) {
  const ui = useUi();
  const start = () => {
    // What the reader is still saying of this page would lie over the first words of the way.
    void services.reader.stopVoiceOver();
    void services.journeys.start(journey, ui);
  };
  return (
    <PushButton look="primary" onPress={start}>
      <Icon name="navigation" /> 开始导航
    </PushButton>
  );
}
