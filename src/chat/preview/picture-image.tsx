import { useEffect, useEffectEvent, useState } from "react";
import { printed } from "../../core/printed-form.ts";
import { useUi } from "../../ui/pages/page-context.ts";

type PictureImageProps = {
  /** A file of the app's own goes first. */
  path: string | undefined;
  url: string | undefined;
  className?: string | undefined;
  onLoad?: (image: HTMLImageElement) => void;
  onFail: (reason: string) => void;
};

/** A picture of the phone or of the web. It has no name of its own: what is around it is labelled. */
export function PictureImage({ path, url, className, onLoad, onFail }: PictureImageProps) {
  /** A picture that is drawn late can find its file replaced meanwhile: then it is read anew, once. */
  const [isReadAnew, setReadAnew] = useState(false);
  const file = useFileAddress(path, isReadAnew, onFail);
  /** A page that is isolated for its threads takes a foreign picture only from a server that allows it expressly. */
  const [asksServer, setAsksServer] = useState(false);
  const address = path ? file : url;
  if (!address) return null;
  return (
    <img
      key={`${asksServer}`}
      src={address}
      alt=""
      className={className}
      loading="lazy"
      decoding="async"
      draggable={false}
      crossOrigin={asksServer ? "anonymous" : undefined}
      onLoad={({ currentTarget }) => onLoad?.(currentTarget)}
      onError={() => {
        if (path && !isReadAnew) setReadAnew(true);
        else if (!path && crossOriginIsolated && !asksServer) setAsksServer(true);
        else onFail("无法显示");
      }}
    />
  );
}

/** Where a file can be drawn from. The address is given back when the picture goes. */
function useFileAddress(path: string | undefined, isReadAnew: boolean, onFail: (reason: string) => void) {
  const { files } = useUi().platform;
  const [address, setAddress] = useState<string>();
  const fail = useEffectEvent(onFail);
  useEffect(() => {
    if (!path) return;
    let made: string | undefined;
    let isWanted = true;
    files.blob(path).then(
      (picture) => {
        if (isWanted) setAddress((made = URL.createObjectURL(picture)));
      },
      (error: unknown) => isWanted && fail(printed(error)),
    );
    return () => {
      isWanted = false;
      if (made) URL.revokeObjectURL(made);
    };
  }, [files, path, isReadAnew]);
  return address;
}
