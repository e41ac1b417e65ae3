import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type ReactNode } from "react";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import type { AiChatBloc } from "../screen/ai-chat-bloc.ts";
import styles from "./conversation-scroller.module.css";
import { ReadingPlace } from "./reading-place.ts";
import { followUserScrolls } from "./user-scrolls.ts";

/** Whoever passes by the oldest message doesn't ask for more, in milliseconds. */
const restAtOldest = 300;
/** A screen reader's user has left the message that they were on, in CSS pixels. */
const farScroll = 400;

/** The conversation, which stays where its reader is. */
export function ConversationScroller({ bloc, children }: { bloc: AiChatBloc; children: ReactNode }) {
  const scroller = useRef<HTMLElement>(null);
  const [place, setPlace] = useState<ReadingPlace>();
  useLayoutEffect(() => setPlace(new ReadingPlace(scroller.current!)), []);
  useNewestMessages(bloc, place);
  useOlderMessages(bloc, place);
  useScreenReaderScrolls(bloc, place);
  useKeyboardClosing(bloc, place);
  const { isLoadingMore } = useBlocState(bloc);
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- a long conversation is scrolled by keys, too
    <section ref={scroller} className={styles["scroller"]} aria-label="对话记录" tabIndex={0}>
      <div className={styles["conversation"]}>
        {isLoadingMore && (
          <div className={styles["loading"]}>
            <ProgressRing label="正在载入更早的消息" />
          </div>
        )}
        {children}
      </div>
    </section>
  );
}

/** The end of the conversation for who comes, the beginning of each message for who is there. */
function useNewestMessages(bloc: AiChatBloc, place: ReadingPlace | undefined) {
  const { messages, isLoaded, isPageVisible, visits, isKeyboardVisible } = useBlocState(bloc);
  const known = useRef({ isLoaded, messages });
  useLayoutEffect(() => {
    const before = known.current;
    known.current = { isLoaded, messages };
    const newest = messages.at(-1)?.message.id;
    const isAdded = before.isLoaded && isLoaded && !before.messages.some(({ message }) => message.id === newest);
    if (isAdded && newest !== undefined && isPageVisible) place?.showNewest();
    else if (!before.isLoaded && isLoaded) place?.showEnd();
  }, [messages, isLoaded, isPageVisible, place]);

  // A page over the chat is no way out of it: its reader comes back to the same line.
  const lastPlace = useRef({ visits, goBack: () => {} });
  const comeBack = useEffectEvent(() => {
    if (lastPlace.current.visits === visits) lastPlace.current.goBack();
  });
  const leave = useEffectEvent(() => {
    if (place) lastPlace.current = { visits, goBack: place.keep() };
  });
  useLayoutEffect(() => {
    if (!isPageVisible) return leave();
    // The page that goes has uncovered this one by then.
    const frame = requestAnimationFrame(() => comeBack());
    return () => cancelAnimationFrame(frame);
  }, [isPageVisible]);

  const arrive = useEffectEvent(() => {
    if (!isKeyboardVisible) place?.showEnd();
    // The message that had the focus may have gone while nobody looked.
    if (document.activeElement === document.body) place?.newestStop?.focus({ preventScroll: true });
  });
  useLayoutEffect(() => {
    if (visits > 0) arrive();
  }, [visits]);

  useEffect(() => {
    if (!place) return undefined;
    const { scroller } = place;
    const observer = new ResizeObserver(() => place.followGrowth());
    observer.observe(scroller.firstElementChild!);
    const hold = () => place.holdLongMessage();
    scroller.addEventListener("scroll", hold, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener("scroll", hold);
    };
  }, [place]);
}

/** Older messages come to who rests at the oldest one, also after a failure, once they come there again. */
function useOlderMessages(bloc: AiChatBloc, place: ReadingPlace | undefined) {
  const { messages, hasMore, isPageVisible } = useBlocState(bloc);
  const oldestId = messages[0]?.message.id;
  useEffect(() => {
    const oldest = place?.oldest;
    if (!oldest || !hasMore || !isPageVisible) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const rest = () => {
      clearTimeout(timer);
      timer = setTimeout(() => bloc.add({ type: "LoadMoreMessages" }), restAtOldest);
    };
    const observer = new IntersectionObserver(([entry]) => (entry?.isIntersecting ? rest() : clearTimeout(timer)), {
      root: place.scroller,
    });
    observer.observe(oldest);
    oldest.addEventListener("focusin", rest);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
      oldest.removeEventListener("focusin", rest);
    };
  }, [bloc, place, oldestId, hasMore, isPageVisible]);
}

/** Who closes the keyboard by hand has done with typing: a screen reader goes on with what was said last. */
function useKeyboardClosing(bloc: AiChatBloc, place: ReadingPlace | undefined) {
  const { screenReader } = useUi().platform;
  const { isKeyboardVisible } = useBlocState(bloc);
  const wasVisible = useRef(false);
  useEffect(() => {
    // When the app closes it, the focus has gone elsewhere before.
    const isClosedByHand = wasVisible.current && !isKeyboardVisible && document.activeElement?.matches("textarea");
    if (isClosedByHand && screenReader.isOn) place?.newestStop?.focus({ preventScroll: true });
    wasVisible.current = isKeyboardVisible;
  }, [isKeyboardVisible, place, screenReader]);
}

/** A screen reader stays on the message that it was on, however far the list is scrolled: it is led to where the user is. */
function useScreenReaderScrolls(bloc: AiChatBloc, place: ReadingPlace | undefined) {
  const { screenReader, channels } = useUi().platform;
  const playScrollSoundIfNeeded = () =>
    channels
      .invoke("message_list_plugin", "playScrollSoundIfNeeded")
      .catch((error: unknown) => print(() => `MessageListPlugin: 播放滚动音效失败: ${printed(error)}`));
  useEffect(() => {
    if (!place) return undefined;
    const { scroller } = place;
    let focused: Element | null;
    return followUserScrolls(scroller, {
      onStart: () => {
        // Who scrolls has done with typing: the keyboard goes.
        if (screenReader.isOn && document.activeElement?.matches("textarea")) scroller.focus({ preventScroll: true });
        focused = document.activeElement;
      },
      onEnd: (distance) => {
        // Whoever has gone on meanwhile stays there.
        if (!screenReader.isOn || distance <= farScroll || document.activeElement !== focused) return;
        const { hasMore } = bloc.state;
        const bringsMore = hasMore && place.isAtStart;
        if (!bringsMore) void playScrollSoundIfNeeded();
        place.firstWhole?.focus({ preventScroll: true });
      },
    });
  }, [bloc, place, screenReader, channels]);
}
