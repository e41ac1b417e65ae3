import { useEffect, useRef } from "react";
import { requestAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { LoginBloc, type LoginServices } from "./login-bloc.ts";
import styles from "./login-screen-v2.module.css";
import { StartupLoadingView } from "./startup-loading-view.tsx";

/** Time for a page that lay over this one to go. */
const settling = 400;

/** Logs the user in, mostly by itself. When no login runs, the user chooses one. With a notice none starts by itself. */
export function LoginScreenV2({ services, ...why }: { services: LoginServices; notice: string | undefined }) {
  const { announcer, pages } = useUi();
  const bloc = useBloc(() => new LoginBloc(services, pages, announcer, why.notice));
  const { isWorking, notice } = useBlocState(bloc);
  const title = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    if (isWorking) return;
    const timer = setTimeout(() => {
      requestAccessibilityFocus(title.current);
      announcer.announce(`${notice ? `${notice}。` : ""}请选择一键登录或短信登录`);
    }, settling);
    return () => clearTimeout(timer);
  }, [isWorking, notice]);

  if (isWorking) return <StartupLoadingView label="正在登录" notice={notice} />;
  return (
    <main className={styles["choice"]}>
      <h1 ref={title} tabIndex={-1}>
        登录
      </h1>
      {notice && <p>{notice}</p>}
      <PushButton look="primary" onPress={() => bloc.add({ type: "loginChosen", provider: "atauth" })}>
        一键登录
      </PushButton>
      <PushButton onPress={() => bloc.add({ type: "loginChosen", provider: "sms" })}>短信登录</PushButton>
    </main>
  );
}
