import { useMemo, useState } from "react";
import { userMessageForException } from "../../core/app-exception.ts";
import type { ChatMessage } from "../../conversations/messages/chat-message.ts";
import { translateKey } from "../../core/language/translations.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { useBack } from "../../ui/behaviours/use-back.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import type { ImageSaverService } from "../../conversations/photos/image-saver-service.ts";
import { MessageActions } from "../messages/message-actions.ts";
import { MessageRow } from "../messages/message-row.tsx";
import { messagesWithTime } from "../messages/message-times.ts";
import type { ShownMessage } from "../messages/shown-message.ts";
import { AlbumButton } from "./album-button.tsx";
import { AiChatBloc, type AiChatServices } from "./ai-chat-bloc.ts";
import styles from "./ai-chat-screen.module.css";
import { QuestionField } from "./question-field.tsx";

const photoRoutes = ["recognizeLatestPhoto", "recognizeAlbumPhoto"];

const isTypedQuestion = ({ message, parts }: ShownMessage) =>
  message.role === "user" && parts.every(({ kind }) => kind === "text");

/** Another question took its place, or nobody waits any more. A photo may stand beside the words that were asked with it. */
function isUnanswered(messages: readonly ShownMessage[], index: number, isWaiting: boolean) {
  const next = messages[index + 1];
  return isTypedQuestion(messages[index]!) && (next ? isTypedQuestion(next) : !isWaiting);
}

type AiChatScreenProps = TabPageProps & { services: AiChatServices; album: ImageSaverService };

/** The conversation with the assistant. Answers are read aloud as they come, so the screen reader leaves them alone. */
export function AiChatScreen({ tab, services, album }: AiChatScreenProps) {
  const bloc = useBloc(() => new AiChatBloc(services, tab.shown));
  const { messages, isLoaded, error, draft, isWaiting, isPageVisible } = useBlocState(bloc);
  useBack(isWaiting && isPageVisible ? () => bloc.add({ type: "WaitCancelled" }) : undefined);
  const { announcer, platform } = useUi();
  const [actions] = useState(() => {
    const remove = (message: ChatMessage) =>
      new Promise<void>((resolve, reject) => {
        bloc.add({
          type: "DeleteMessage",
          message,
          ended: (error) => (error === undefined ? resolve() : reject(error as Error)),
        });
      });
    return new MessageActions({ announcer, platform, album, remove });
  });
  const withTime = useMemo(() => messagesWithTime(messages), [messages]);
  /** The route of somebody who has come for a photo. */
  const [photoRoute, setPhotoRoute] = useState<string>();
  useShownChange((isVisible) => bloc.add({ type: "PageVisibilityChanged", isVisible }));
  useTabPage(tab, {
    openRoute: ({ segments: [segment = ""] }) => {
      setPhotoRoute(photoRoutes.includes(segment) ? segment : undefined);
    },
  });

  return (
    <div className={styles["page"]}>
      <h1 tabIndex={-1}>{translateKey("A00060")}</h1>
      <p className={styles["note"]}>{translateKey("A00160")}</p>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- a long conversation is scrolled by keys, too */}
      <section className={styles["scroller"]} aria-label="对话记录" tabIndex={0}>
        <div className={styles["conversation"]}>
          {photoRoute && <AlbumButton key={photoRoute} isLatestPhoto={photoRoute === "recognizeLatestPhoto"} />}
          {messages.length > 0 && (
            <ul className={styles["messages"]}>
              {messages.map((shown, index) => (
                <MessageRow
                  key={shown.message.id}
                  {...shown}
                  actions={actions}
                  hasTime={withTime.has(shown.message.id)}
                  isUnanswered={isUnanswered(messages, index, isWaiting)}
                />
              ))}
            </ul>
          )}
          {isLoaded && messages.length === 0 && <p>输入问题，助手会马上读出回答。</p>}
          {error && <p className={styles["error"]}>{userMessageForException(error)}</p>}
        </div>
      </section>
      <QuestionField
        text={draft}
        onChange={(text) => bloc.add({ type: "DraftChanged", text })}
        onSend={() => bloc.add({ type: "SendTextMessage", text: draft })}
      />
    </div>
  );
}
