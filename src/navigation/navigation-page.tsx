import type { DomainEvent } from "../core/events/app-event.ts";
import { translateKey } from "../core/language/translations.ts";
import { describeVoiceIntent, type VoiceIntent } from "./intent/voice-intent.ts";
import { spokenNavigationRoute } from "./voice-button/spoken-navigation-route.ts";
import { useUi } from "../ui/pages/page-context.ts";
import { PushButton } from "../ui/pieces/push-button.tsx";
import { TabFrame } from "../ui/tabs/tab-frame.tsx";
import { useTabPage } from "../ui/tabs/use-tab-page.ts";
import type { TabPageProps } from "../ui/tabs/tab-page.ts";

/** The navigation tab as long as nothing can lead the way: it says what was understood, and that it can't be done yet. */
export function NavigationPage({ tab }: TabPageProps) {
  const { pages } = useUi();
  useTabPage(tab, {
    handleIntent: (intent) => `还不能${describeVoiceIntent(voiceIntentOf(intent))}，导航功能还没有完成`,
  });
  return (
    <TabFrame title={translateKey("A00210")}>
      <PushButton onPress={() => void pages.open(spokenNavigationRoute)}>语音导航</PushButton>
    </TabFrame>
  );
}

function voiceIntentOf({ data }: DomainEvent): VoiceIntent {
  const params = (data["params"] ?? {}) as VoiceIntent["params"];
  if (data["actionId"] === "get_current_location") return { type: "myLocation", params };
  if (data["actionId"] === "calculate_routes") return { type: "navigate", params };
  const { query } = params;
  return { type: "search", params: query === undefined ? {} : { keyword: query } };
}
