/*
 * Draws a tab page as one of five contents, which contentOf picks from the bloc's state: a
 * progress ring, one of three notice cards, or the form for choosing a lift and two floors. State
 * comes in through useFloorState, and presses go back as events through bloc.add, except for the
 * way to the settings, which no event takes. The notice cards and the form's header share the ref
 * start, so whichever is mounted is where useWayToStart puts a lost screen reader focus. Loading
 * and the lacking barometer are announced instead.
 */
import { useEffect, useRef, type RefObject } from "react";
import { useAppSettings } from "../../../ui/behaviours/use-app-settings.ts";
import { useArrivalAnnouncement } from "../../../ui/behaviours/use-arrival-announcement.ts";
import { useBloc } from "../../../ui/behaviours/use-bloc.ts";
import { requestAccessibilityFocus } from "../../../ui/behaviours/use-accessibility-focus.ts";
import { useIsShown } from "../../../ui/behaviours/use-shown.ts";
import { useWaitingAnnouncement } from "../../../ui/behaviours/use-waiting-announcement.ts";
import { Icon } from "../../../ui/icons/icon.tsx";
import { useUi } from "../../../ui/pages/page-context.ts";
import { ProgressRing } from "../../../ui/pieces/progress-ring.tsx";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import type { TabPageProps } from "../../../ui/tabs/tab-page.ts";
import { WholeWords } from "../../../ui/pieces/whole-words.tsx";
import { CyclingPicker } from "./cycling-picker.tsx";
import { FloorDetectionBloc, type FloorDetectionServices } from "../floor-detection-bloc.ts";
import type { FloorDetectionState } from "../floor-detection-state.ts";
import styles from "./floor-detection-screen.module.css";
import { useFloorState } from "./use-floor-state.ts";

const title = "自动检测楼层";
/**
 * Both the card's text and the announcement, so what is heard and what is seen stay the same.
 */
const noBarometer = "你的手机型号不支持气压计，无法使用自动检测楼层功能";

/** Where somebody says, before the lift comes, from which floor to which they go. */
export function FloorDetectionScreen({ tab, services }: TabPageProps & { services: FloorDetectionServices }) {
  const { announcer } = useUi();
  const openSettings = useAppSettings();
  const bloc = useBloc(() => new FloorDetectionBloc(services, { shown: tab.shown, announcer }));
  const state = useFloorState(bloc);
  const isShown = useIsShown();
  const start = useRef<HTMLElement>(null);
  const content = contentOf(state);
  // Undefined means that no focus is moved. That holds while the tab is hidden and for the two
  // contents which the hooks below announce. When the tab is shown again the value goes from
  // undefined back to, say, "ready", so the effect runs anew and checks the focus once more.
  useWayToStart(start, isShown && content !== "loading" && content !== "noBarometer" ? content : undefined);
  // It takes five seconds to know: by then the user may be anywhere on the page.
  useWaitingAnnouncement(content === "loading" ? "正在加载" : undefined);
  useArrivalAnnouncement(isShown && content === "noBarometer" ? noBarometer : undefined);
  const add = () => bloc.add({ type: "AddElevatorRequested" });
  // With the text as key, a change from one notice to another mounts a new card instead of reusing
  // the old element. A focus on the old card is then lost to the body, which is what useWayToStart
  // looks for. The void keeps the ref callback from returning the element, as React expects
  // nothing or a cleanup function from it.
  const notice = (text: string, onPress?: () => void) => (
    <NoticeCard key={text} text={text} onPress={onPress} ref={(card) => void (start.current = card)} />
  );
  switch (content) {
    case "loading":
      return <ProgressRing label="正在加载" />;
    case "noPermission":
      return notice("暂未开启运动与健身权限，无法使用自动楼层检测功能，去设置", () => void openSettings());
    case "noBarometer":
      return notice(noBarometer);
    case "noElevator":
      return notice("需预先添加电梯并校准常去楼层，坐电梯时会自动检测提醒已到达目标楼层", add);
    case "ready":
      return (
        <section className={styles["panel"]}>
          <h2
            ref={(header) => void (start.current = header)}
            aria-label={`${title}，到达目标楼层震动提醒`}
            tabIndex={-1}
            className={styles["header"]}
          >
            <strong aria-hidden="true">{title}</strong>
            <small aria-hidden="true">到达目标楼层震动提醒</small>
          </h2>
          <PushButton onPress={add}>
            <Icon name="plus" size={24} />
            添加电梯
          </PushButton>
          {state.locationPermissionDenied && state.locationPermissionAsked && (
            <p className={styles["hint"]}>
              未授权定位，无法自动匹配建筑物
              <PushButton look="link" onPress={openSettings}>
                去设置
              </PushButton>
            </p>
          )}
          <Choices bloc={bloc} state={state} />
          <PushButton
            look="primary"
            aria-label="开始乘坐电梯，进入电梯前点击"
            className={styles["start"]!}
            onPress={() => bloc.add({ type: "FloorTrackingStartRequested" })}
          >
            <span>
              开始乘坐电梯
              <small>进入电梯前点击</small>
            </span>
          </PushButton>
          <PushButton onPress={() => bloc.add({ type: "FloorMuteToggled" })}>
            <Icon name={state.isMuted ? "volume-off" : "volume"} size={24} />
            {state.isMuted ? "取消静音" : "静音"}
          </PushButton>
        </section>
      );
  }
}

/**
 * A lift that was added or deleted takes the pressed button with it, and a question for permissions the list of modes: the
 * reader would go on from the tab's title, as if nothing had come.
 */
function useWayToStart(start: RefObject<HTMLElement | null>, content: string | undefined) {
  // Runs when content changes, as the ref object itself stays the same: after the first lift is
  // added, "noElevator" becomes "ready" and two new checks are set.
  useEffect(() => {
    if (content === undefined) return;
    const lead = () => {
      // Read when the timer fires, not when the effect runs, because the focus may move in
      // between. A focus on anything but the body or an h1 is left alone, so a user who is already
      // on a control isn't pulled away, and the second check does nothing once the first has moved
      // the focus.
      const focused = document.activeElement;
      if (!focused || focused.matches("body, h1")) requestAccessibilityFocus(start.current);
    };
    // At once, and when the list of modes has closed.
    const timers = [60, 400].map((delay) => setTimeout(lead, delay));
    // Checks set for the old content mustn't fire after it has changed or the page has gone.
    return () => timers.forEach(clearTimeout);
  }, [start, content]);
}

/**
 * The first match wins, so the order matters. Until the state is initialised its other fields
 * decide nothing, and a missing permission is shown before a missing barometer. An empty list of
 * buildings counts only when both are in order.
 */
function contentOf({ isInitialized, motionPermissionDenied, barometerAvailable, buildings }: FloorDetectionState) {
  if (!isInitialized) return "loading";
  if (motionPermissionDenied) return "noPermission";
  if (!barometerAvailable) return "noBarometer";
  return buildings.length === 0 ? "noElevator" : "ready";
}

/**
 * Translates between the pickers, which know only positions in a list, and the bloc, which takes
 * labels and buildings.
 */
function Choices({ bloc, state }: { bloc: FloorDetectionBloc; state: FloorDetectionState }) {
  const { building, buildings, floorLabels, originLabel, targetLabel } = state;
  // A label that isn't in the list gives -1, which becomes 0: with ["B1", "1", "2"], "2" gives 2
  // and "5" gives 0. The picker then shows the first floor, but no event is sent, so the state
  // keeps its own label. An empty list gives 0 too, where the picker finds no option and shows its
  // emptyText.
  const placeOf = (label: string | undefined) => Math.max(floorLabels.indexOf(label ?? ""), 0);
  // Takes the event's type first and returns the picker's handler. The index must come from a
  // picker that was given this same floorLabels, or the label could be undefined despite the "!".
  const choose = (type: "FloorOriginSelected" | "FloorTargetSelected") => (i: number) =>
    bloc.add({ type, label: floorLabels[i]! });
  return (
    <>
      <div className={styles["row"]}>
        <CyclingPicker
          title="选择电梯"
          options={buildings.map(({ name }) => name)}
          selectedIndex={Math.max(
            buildings.findIndex(({ id }) => id === building?.id),
            0,
          )}
          emptyText="暂无电梯"
          onSelect={(i) => bloc.add({ type: "FloorBuildingSelected", building: buildings[i]! })}
        />
        <PushButton onPress={() => bloc.add({ type: "EditElevatorRequested" })}>编辑电梯</PushButton>
      </div>
      <div className={styles["row"]}>
        <CyclingPicker
          title="出发楼层"
          options={floorLabels}
          selectedIndex={placeOf(originLabel)}
          emptyText="暂无楼层"
          onSelect={choose("FloorOriginSelected")}
        />
        <CyclingPicker
          title="目标楼层"
          options={floorLabels}
          selectedIndex={placeOf(targetLabel)}
          emptyText="暂无楼层"
          onSelect={choose("FloorTargetSelected")}
        />
      </div>
    </>
  );
}

type NoticeCardProps = {
  text: string;
  onPress?: (() => void) | undefined;
  ref: (card: HTMLElement | null) => void;
};

/**
 * With onPress the card is a button, without it a heading that only a script can focus. The ref
 * goes to whichever is drawn, so the caller needn't know which it is.
 */
function NoticeCard({ text, onPress, ref }: NoticeCardProps) {
  const content = (
    <>
      <Icon name="elevator" size={40} />
      <span aria-hidden="true">
        <strong>
          <WholeWords>{title}</WholeWords>
        </strong>
        <WholeWords>{text}</WholeWords>
      </span>
      {onPress && <Icon name="chevron-right" size={24} />}
    </>
  );
  const label = `${title}。${text}`;
  if (onPress) {
    return (
      <PushButton ref={ref} aria-label={label} className={styles["notice"]!} onPress={onPress}>
        {content}
      </PushButton>
    );
  }
  return (
    <h2 ref={ref} aria-label={label} tabIndex={-1} className={styles["notice"]} data-idle>
      {content}
    </h2>
  );
}
