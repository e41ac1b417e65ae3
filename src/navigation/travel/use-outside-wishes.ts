import { useRef } from "react";
import type { DomainEvent } from "../../core/events/app-event.ts";
import { whileShown, type Shown } from "../../core/shown.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import type { VoiceInteractionService } from "../voice-button/voice-interaction-service.ts";
import type { TravelBloc } from "./travel-bloc.ts";

/** What a link or the launcher wants goes the way of what is said, once the user is there for what comes of it. */
export function useOutsideWishes(interaction: VoiceInteractionService, bloc: TravelBloc) {
  const { app } = useUi();
  const newest = useRef<DomainEvent>(undefined);
  const obey = async (wish: DomainEvent) => {
    await bloc.asked;
    await whenShown(app);
    if (newest.current !== wish) return;
    const { actionId, params = {} } = wish.data;
    if (actionId === "get_current_location") bloc.add({ type: "TravelPlaceTold" });
    await interaction.carryOut({ name: String(actionId), arguments: params as Record<string, string> });
  };
  return function handleNavigationIntent(wish: DomainEvent) {
    newest.current = wish;
    void obey(wish);
  };
}

function whenShown(shown: Shown) {
  const { promise, resolve } = Promise.withResolvers<void>();
  return promise.finally(whileShown(shown, resolve));
}
