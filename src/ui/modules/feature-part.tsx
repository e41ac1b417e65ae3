import { useEffect, useState, type ComponentType } from "react";
import { PageFailure } from "../pages/page-failure.tsx";
import type { FeatureModule, FeatureParts } from "./feature-module.ts";
import type { FeatureModules } from "./feature-modules.ts";

/** A component out of a feature's large part, which may still have to be loaded. Without a network it can be tried again. */
export function featurePart<Props extends object>(
  modules: FeatureModules,
  module: FeatureModule,
  choose: (parts: FeatureParts) => ComponentType<Props> | undefined,
) {
  return function FeaturePart(props: Props) {
    const [parts, setParts] = useState(() => modules.partsOf(module));
    const [attempt, setAttempt] = useState(0);
    const [hasFailed, setFailed] = useState(false);
    useEffect(() => {
      if (parts) return;
      let isWanted = true;
      setFailed(false);
      modules.open(module).then(
        (opened) => isWanted && setParts(opened),
        () => isWanted && setFailed(true),
      );
      return () => void (isWanted = false);
    }, [parts, attempt]);
    const Part = parts && choose(parts);
    if (Part) return <Part {...props} />;
    if (!parts && !hasFailed) return null;
    return (
      <PageFailure
        text={parts ? "这个页面不存在。" : "页面没有加载成功，请检查网络。"}
        {...(!parts && { retry: () => setAttempt(attempt + 1) })}
      />
    );
  };
}
