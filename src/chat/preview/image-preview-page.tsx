import { useRef, useState } from "react";
import { useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import type { PageProps } from "../../ui/pages/page-context.ts";
import styles from "./image-preview-page.module.css";
import type { ImagePreviewArgs } from "./image-preview-route.ts";
import { PictureImage } from "./picture-image.tsx";

/** A picture on the whole screen. A tap leads back. */
export function ImagePreviewPage({ args, close }: PageProps<ImagePreviewArgs>) {
  const [isBroken, setBroken] = useState(false);
  const picture = useRef<HTMLDivElement>(null);
  useAccessibilityFocus(picture);
  const url = args.isUrl ? args.imageUrl : undefined;
  return (
    <div ref={picture} role="img" aria-label="图像" className={styles["page"]} onClick={() => close()}>
      <PictureImage path={url ? undefined : args.imagePath} url={url} onFail={() => setBroken(true)} />
      {isBroken}
    </div>
  );
}
