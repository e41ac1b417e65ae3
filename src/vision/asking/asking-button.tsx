import type { Ref } from "react";
import { useHoldOrTap } from "../../ui/behaviours/use-hold-or-tap.ts";
import overPicture from "../camera/preview/picture-button.module.css";
import type { AskingBloc } from "./asking-bloc.ts";

type AskingButtonProps = {
  bloc: AskingBloc;
  ref: Ref<HTMLButtonElement>;
  label: string;
  holdDelay?: number;
};

/** The picture as a button: it is tapped, or held to ask. It goes with the camera, and with it the question that is being said. */
export function AskingButton({ bloc, ref, label, holdDelay }: AskingButtonProps) {
  const press = useHoldOrTap({
    onTap: () => bloc.add({ type: "Tapped" }),
    onHoldStart: () => bloc.add({ type: "LongPressStarted" }),
    onHoldMove: (x, y) => bloc.add({ type: "LongPressMoved", x, y }),
    onHoldEnd: (isCancelled) => bloc.add({ type: "LongPressEnded", isCancelled }),
    holdDelay,
  });
  return <button ref={ref} type="button" className={overPicture["button"]} aria-label={label} {...press} />;
}
