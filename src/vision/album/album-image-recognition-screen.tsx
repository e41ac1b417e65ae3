import { useEffect, useRef, useState, type RefObject } from "react";
import { Input, TextField } from "react-aria-components";
import { translateKey } from "../../core/language/translations.ts";
import { useArrivalAnnouncement } from "../../ui/behaviours/use-arrival-announcement.ts";
import { useBack } from "../../ui/behaviours/use-back.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useShown } from "../../ui/behaviours/use-shown.ts";
import { useUi, type PageProps } from "../../ui/pages/page-context.ts";
import { HoldToTalkButton } from "../../ui/controls/hold-to-talk-button.tsx";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import type { AskingServices } from "../asking/asking-bloc.ts";
import { VolumeBars } from "../asking/volume-bars.tsx";
import type { ImageWork } from "../images/image-work.ts";
import type { LookoutAgent } from "../lookout/lookout-agent.ts";
import { AlbumImageRecognitionBloc, unreadablePicture } from "./album-image-recognition-bloc.ts";
import styles from "./album-image-recognition-screen.module.css";
import { AlbumPhoto } from "./album-photo.ts";
import { TurningRing } from "../../ui/pieces/turning-ring.tsx";

/** More of it isn't sent. */
const longestQuestion = 128;

type AlbumPageProps = PageProps<{ imagePath: string; isLatestPhoto: boolean }> & {
  services: AskingServices & { readonly lookout: LookoutAgent; readonly images: ImageWork };
};

/** A photo that is already there. It is asked about like one just taken, or sent as it is. */
export function AlbumImageRecognitionScreen({ args, close, services }: AlbumPageProps) {
  const { pages, announcer, platform, app } = useUi();
  const shown = useShown();
  const [photo] = useState(() => new AlbumPhoto(platform.files, services.images, args.imagePath));
  const bloc = useBloc(() => {
    const tab = { shown, lock: () => {}, unlock: () => {} };
    return new AlbumImageRecognitionBloc(services, { tab, pages, announcer, platform }, photo, app, () => close());
  });
  const { type } = useBlocState(bloc);
  const isWaiting = type === "Recognizing" || type === "Interpreting";
  useBack(isWaiting ? () => bloc.add({ type: "BackPressed" }) : undefined);
  const [isKeyboardMode, setKeyboardMode] = useState(false);
  const address = usePicture(photo);
  useArrivalAnnouncement(address === "unreadable" ? unreadablePicture : undefined);
  useEffect(() => {
    // The user has asked for the newest photo, and waits for nothing else.
    if (args.isLatestPhoto) bloc.add({ type: "Tapped" });
  }, [args, bloc]);

  const voiceButton = useRef<HTMLButtonElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const isFirst = useRef(true);
  useEffect(() => {
    if (!isFirst.current) (isKeyboardMode ? field : voiceButton).current?.focus();
    isFirst.current = false;
  }, [isKeyboardMode]);
  const footer = (
    <div className={styles["bar"]}>
      {isKeyboardMode ? (
        <TypedQuestion bloc={bloc} field={field} />
      ) : (
        <SpokenQuestionBar bloc={bloc} button={voiceButton} />
      )}
      <PushButton
        aria-label={translateKey(isKeyboardMode ? "A00190" : "A00189")}
        onPress={() => setKeyboardMode(!isKeyboardMode)}
      >
        <img src={platform.assets.url(`assets/image/${isKeyboardMode ? "micnew" : "keyboard_icon"}.png`)} alt="" />
      </PushButton>
    </div>
  );
  return (
    <ScreenFrame title={translateKey("A00200")} startRef={voiceButton} footer={footer}>
      <div className={styles["photo"]}>
        {address === "unreadable" ? <p>{unreadablePicture}</p> : address && <img src={address} alt="要识别的照片" />}
        {type === "Recording" && <VolumeBars />}
        {isWaiting && <TurningRing />}
      </div>
    </ScreenFrame>
  );
}

/** Where the picture can be drawn from, for as long as the page stands. */
function usePicture(photo: AlbumPhoto) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    let url: string | undefined;
    let isWanted = true;
    void photo.picture.then((picture) => {
      if (!isWanted) return;
      url = picture && URL.createObjectURL(picture);
      setAddress(url ?? "unreadable");
    });
    return () => {
      isWanted = false;
      if (url) URL.revokeObjectURL(url);
    };
  }, [photo]);
  return address;
}

type BarProps = { bloc: AlbumImageRecognitionBloc };

function SpokenQuestionBar({ bloc, button }: BarProps & { button: RefObject<HTMLButtonElement | null> }) {
  const state = useBlocState(bloc);
  const isRecording = state.type === "Recording";
  const isCancelling = isRecording && state.isCancelling;
  const text = translateKey(isRecording ? "A00030" : "A00183");
  return (
    <>
      <PushButton look="primary" onPress={() => bloc.add({ type: "Tapped" })}>
        {translateKey("A00192")}
      </PushButton>
      <HoldToTalkButton
        ref={button}
        phase={isCancelling ? "cancelling" : isRecording ? "recording" : "idle"}
        text={isCancelling ? "松开取消" : text}
        label={isCancelling ? "取消发送" : text}
        onTap={() => bloc.add({ type: "HoldHintRequested" })}
        onHoldStart={() => bloc.add({ type: "LongPressStarted" })}
        onHoldMove={(x, y) => bloc.add({ type: "LongPressMoved", x, y })}
        onHoldEnd={(isCancelled) => bloc.add({ type: "LongPressEnded", isCancelled })}
      />
    </>
  );
}

function TypedQuestion({ bloc, field }: BarProps & { field: RefObject<HTMLInputElement | null> }) {
  const [text, setText] = useState("");
  return (
    <form
      className={styles["typed"]}
      onSubmit={(event) => {
        event.preventDefault();
        // Whoever sends nothing hears again what is wanted.
        if (text.trim() === "") return field.current?.focus();
        bloc.add({ type: "QuestionTyped", text });
        setText("");
      }}
    >
      <TextField aria-label={translateKey("A00191")} value={text} onChange={setText} maxLength={longestQuestion}>
        <Input ref={field} placeholder={translateKey("A00191")} enterKeyHint="send" autoComplete="off" />
      </TextField>
      <PushButton type="submit" look="primary">
        {translateKey("A00192")}
      </PushButton>
    </form>
  );
}
