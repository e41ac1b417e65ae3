import { useEffect, useRef } from "react";
import { useShown } from "../../../ui/behaviours/use-shown.ts";
import { PlaceAnswer, type PlaceAnswerServices } from "./place-answer.ts";

/** Says where the user is, as long as the page is there. */
export function usePlaceAnswer(services: PlaceAnswerServices) {
  const page = useShown();
  const answer = useRef<PlaceAnswer>(undefined);
  useEffect(
    () => () => {
      answer.current?.end();
      answer.current = undefined;
    },
    [],
  );
  return () => void (answer.current ??= new PlaceAnswer(services, page)).tell();
}
