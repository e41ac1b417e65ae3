import { useUi } from "../../ui/pages/page-context.ts";
import { showConfirmationDialog } from "../../ui/dialogs/generic-dialog.tsx";
import type { JourneyBloc } from "./journey-bloc.ts";

/** The way out of a journey, which is asked for once. */
export function useAskToEnd(bloc: JourneyBloc) {
  const { pages } = useUi();
  return async () => {
    const texts = { title: "结束导航", message: "确定要结束当前导航吗？", confirmLabel: "结束", destructive: true };
    if (await showConfirmationDialog(pages, texts)) bloc.add({ type: "EndRequested" });
  };
}
