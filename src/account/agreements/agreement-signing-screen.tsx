import { useEffect, useRef } from "react";
import { useArrivalAnnouncement } from "../../ui/behaviours/use-arrival-announcement.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { networkErrorRoute } from "../../ui/network/network-error-route.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { askToWait } from "../../ui/tabs/ask-to-wait.ts";
import type { AgreementSigning } from "../way-in/auth-wrapper-v2.tsx";
import { AgreementSigningBloc } from "./agreement-signing-bloc.ts";
import { AgreementText } from "./agreement-text.tsx";
import type { AgreementsService } from "./agreements-service.ts";

/** Leads through the agreements, one text after the other. */
export function AgreementSigningScreen({ service, ...signing }: AgreementSigning & { service: AgreementsService }) {
  const { pages, announcer } = useUi();
  const bloc = useBloc(() => new AgreementSigningBloc(signing.agreements, signing.onReload, signing.userId, service));
  const { status, agreements, index, content, completedCount, disagreeCount, ...failure } = useBlocState(bloc);
  const errorMessage = failure.errorMessage ?? "加载失败";
  const hasErrorPage = status === "error" && failure.errorKind === "screen";
  const isSigning = status === "signing";
  // The service is told of the logout, which may take it a while.
  const isLeaving = disagreeCount > 0;
  const title = useRef<HTMLHeadingElement>(null);
  const isLoading = status !== "ready" && status !== "error";
  const waitsFor = isLeaving ? "正在退出登录" : isSigning ? "正在签署" : isLoading ? "正在加载" : undefined;
  useWaitingAnnouncement(waitsFor);
  useArrivalAnnouncement(status === "error" && !hasErrorPage && !isLeaving ? errorMessage : undefined);
  useFocusRescue(title, isSigning ? undefined : status);

  useEffect(() => {
    if (completedCount > 0) signing.onAllSigned();
  }, [completedCount]);
  useEffect(() => {
    if (disagreeCount > 0) signing.onLogout();
  }, [disagreeCount]);
  useEffect(() => {
    if (hasErrorPage)
      void pages.open(networkErrorRoute, errorMessage).then(() => bloc.add({ type: "errorPageClosed" }));
  }, [hasErrorPage]);

  // Disabled, they would lose the screen reader's place. A quick finger may come before what was drawn last can be pressed.
  const decide = (type: "agree" | "disagree") =>
    bloc.state.status === "signing" || bloc.state.disagreeCount > 0 ? askToWait(announcer) : bloc.add({ type });
  const buttons = (
    <>
      {status === "ready" || isSigning ? (
        <PushButton key="agree" look="primary" onPress={() => decide("agree")}>
          {index + 1 < agreements.length ? "同意并继续" : "同意"}
        </PushButton>
      ) : (
        status === "error" && (
          <PushButton key="retry" look="primary" onPress={() => bloc.add({ type: "retry" })}>
            重试
          </PushButton>
        )
      )}
      <PushButton onPress={() => decide("disagree")}>不同意</PushButton>
    </>
  );
  return (
    <ScreenFrame
      title={content?.title || agreements[index]?.title || "协议内容"}
      titleRef={title}
      onBack="none"
      footer={buttons}
    >
      {status === "ready" ? (
        <AgreementText text={content?.content ?? ""} />
      ) : status === "error" && !hasErrorPage ? (
        <p>{errorMessage}</p>
      ) : (
        <ProgressRing label={waitsFor ?? "正在加载"} />
      )}
    </ScreenFrame>
  );
}
