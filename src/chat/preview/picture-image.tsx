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
  /**
   * Each picture has two tries. A file may have been replaced before it was drawn: then it is read anew. A page that is isolated
   * for its threads takes a foreign picture only from a server that allows it expressly: then it is asked.
   */
  const [isSecondTry, setSecondTry] = useState(false);
  const file = useFileAddress(path, isSecondTry, onFail);
  const crossOrigin = isSecondTry && !path ? "anonymous" : undefined;
  const address = path ? file : url;
  if (!address) return null;
  return (
    <img
      key={crossOrigin}
      src={address}
      alt=""
      className={className}
      loading="lazy"
      decoding="async"
      draggable={false}
      crossOrigin={crossOrigin}
      onLoad={({ currentTarget }) => onLoad?.(currentTarget)}
      onError={() => {
        if (!isSecondTry && (path || crossOriginIsolated)) setSecondTry(true);
        else onFail("无法显示");
      }}
    />
  );
}

/** Where a file can be drawn from. The address is given back when the picture goes. */
function useFileAddress(path: string | undefined, isSecondTry: boolean, onFail: (reason: string) => void) {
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
  }, [files, path, isSecondTry]);
  return address;
}
