import { useEffect, useState, type ComponentType } from "react";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { useUi } from "../pages/page-context.ts";
import { showSnackBar } from "../pieces/snack-bar.ts";

/** A component for developers, loaded when it first stands on a page. Without it the page does all that it does for others. */
export function developerPart<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return function DeveloperPart(props: Props) {
    const { announcer } = useUi();
    const [Part, setPart] = useState<ComponentType<Props>>();
    useEffect(() => {
      let isHere = true;
      load().then(
        (Loaded) => isHere && setPart(() => Loaded),
        (error: unknown) => {
          print(() => `DeveloperPart: ${printed(error)}`);
          if (isHere) showSnackBar(announcer, "调试工具没有加载成功", { isFailure: true });
        },
      );
      return () => void (isHere = false);
    }, [announcer]);
    return Part ? <Part {...props} /> : null;
  };
}
