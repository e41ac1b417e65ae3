import { useEffect, useState, type ComponentType } from "react";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { useUi } from "../pages/page-context.ts";
import { showSnackBar } from "../pieces/snack-bar.ts";

/** A component for developers, loaded when it is first wanted. Without it the page does all that it does for others. */
export function useDeveloperPart<Props>(isWanted: boolean, load: () => Promise<ComponentType<Props>>) {
  const { announcer } = useUi();
  const [Part, setPart] = useState<ComponentType<Props>>();
  useEffect(() => {
    if (!isWanted) return;
    let isHere = true;
    load().then(
      (Loaded) => isHere && setPart(() => Loaded),
      (error: unknown) => {
        print(() => `Developer part: ${printed(error)}`);
        if (isHere) showSnackBar(announcer, "调试工具没有加载成功", { isFailure: true });
      },
    );
    return () => void (isHere = false);
  }, [isWanted, load, announcer]);
  return isWanted ? Part : undefined;
}
