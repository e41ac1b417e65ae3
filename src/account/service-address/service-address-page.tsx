import { useEffect, useId } from "react";
import { Input, TextField } from "react-aria-components";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { ServiceAddressBloc, type ServiceAddressServices } from "./service-address-bloc.ts";
import styles from "./service-address-page.module.css";

type ServiceAddressPageProps = PageProps & { services: Omit<ServiceAddressServices, "announcer"> };

/** Names another service than the one on the developer's desk. */
export function ServiceAddressPage({ close, services }: ServiceAddressPageProps) {
  const { announcer } = useUi();
  const bloc = useBloc(() => new ServiceAddressBloc({ ...services, announcer }));
  const { text, isBusy, error, isChanged } = useBlocState(bloc);
  const errorId = useId();
  useWaitingAnnouncement(isBusy ? "正在检查服务地址" : undefined);
  useEffect(() => {
    if (isChanged) close();
  }, [isChanged]);
  return (
    <ScreenFrame title="服务地址">
      <form
        className={styles["form"]}
        onSubmit={(event) => {
          event.preventDefault();
          bloc.add({ type: "saved" });
        }}
      >
        <p>更改后要重新登录。照片、对话和设置留在手机里。</p>
        <TextField
          aria-label="服务地址"
          aria-describedby={error === undefined ? undefined : errorId}
          value={text}
          isReadOnly={isBusy}
          isInvalid={error !== undefined}
          validationBehavior="aria"
          onChange={(typed) => bloc.add({ type: "typed", text: typed })}
        >
          <Input
            className={styles["field"]!}
            inputMode="url"
            autoCapitalize="none"
            autoCorrect="off"
            spellCheck={false}
            enterKeyHint="done"
          />
        </TextField>
        {error !== undefined && (
          <p id={errorId} className={styles["error"]}>
            {error}
          </p>
        )}
        {/* Not "pending": that would say its name again, over the news. */}
        <PushButton type="submit" look="primary" aria-label="保存">
          {isBusy ? "请稍候" : "保存"}
        </PushButton>
      </form>
    </ScreenFrame>
  );
}
