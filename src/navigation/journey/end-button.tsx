import { useRef } from "react";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import type { JourneyBloc } from "./journey-bloc.ts";
import { useSettled } from "./use-settled.ts";

/** Whoever has arrived isn't asked whether they want to stop. */
export function EndButton({ bloc }: { bloc: JourneyBloc }) {
  const isSettled = useSettled();
  const button = useRef<HTMLButtonElement>(null);
  useFocusRescue(button, isSettled ? "settled" : undefined);
  return (
    <PushButton ref={button} look="primary" isDisabled={!isSettled} onPress={() => bloc.add({ type: "EndRequested" })}>
      退出导航
    </PushButton>
  );
}
