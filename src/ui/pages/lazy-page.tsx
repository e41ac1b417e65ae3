import { useEffect, useState, type ComponentType } from "react";
import { PageFailure } from "./page-failure.tsx";

const loaders = new Set<() => Promise<unknown>>();

/** A page whose code is loaded when it is first opened, or ahead of time. When the network is gone it can be tried again. */
export function lazyPage<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let loading: Promise<ComponentType<Props>> | undefined;
  let loaded: ComponentType<Props> | undefined;
  const start = () => {
    loading ??= load().then(
      (Page) => (loaded = Page),
      (error: unknown) => {
        loading = undefined;
        throw error;
      },
    );
    return loading;
  };
  loaders.add(start);

  return function LazyPage(props: Props) {
    const [Page, setPage] = useState<ComponentType<Props> | undefined>(() => loaded);
    const [attempt, setAttempt] = useState(0);
    const [hasFailed, setFailed] = useState(false);
    useEffect(() => {
      if (Page) return;
      let isWanted = true;
      setFailed(false);
      start().then(
        (Loaded) => isWanted && setPage(() => Loaded),
        () => isWanted && setFailed(true),
      );
      return () => void (isWanted = false);
    }, [Page, attempt]);
    if (Page) return <Page {...props} />;
    return hasFailed ? (
      <PageFailure text="页面没有加载成功，请检查网络。" retry={() => setAttempt(attempt + 1)} />
    ) : null;
  };
}

/** Loads the pages that have not been opened yet, so that they open at once and also without a network. */
export async function loadPagesAhead() {
  for (const load of loaders) await load().catch(() => {});
}
