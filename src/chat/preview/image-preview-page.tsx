import { useRef, useState } from "react";
import { TransformComponent, TransformWrapper, type ReactZoomPanPinchRef } from "react-zoom-pan-pinch";
import { useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import type { PageProps } from "../../ui/pages/page-context.ts";
import styles from "./image-preview-page.module.css";
import type { ImagePreviewArgs } from "./image-preview-route.ts";
import { PictureImage } from "./picture-image.tsx";

/** Fingers that hardly moved apart meant nothing. */
const smallestZoom = 1.2;

/** A picture on the whole screen. Two fingers enlarge it; a tap brings it back to its size, the next one leads back. */
export function ImagePreviewPage({ args, close }: PageProps<ImagePreviewArgs>) {
  const picture = useRef<HTMLDivElement>(null);
  const zoom = useRef<ReactZoomPanPinchRef>(null);
  useAccessibilityFocus(picture);
  const url = args.isUrl ? args.imageUrl : undefined;
  const [isBroken, setBroken] = useState(!url && !args.imagePath);
  const tap = () => {
    if ((zoom.current?.state.scale ?? 1) > 1) void zoom.current?.resetTransform();
    else close();
  };
  return (
    <main className={styles["page"]}>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- it is heard as a picture, not as a button */}
      <div
        ref={picture}
        className={styles["picture"]}
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the frame around the picture hears the fingers, too
        role="img"
        aria-label={isBroken ? "图像，图片加载失败" : "图像"}
        tabIndex={-1}
        onClick={tap}
        onKeyDown={({ key }) => (key === "Enter" || key === " " || key === "Escape") && tap()}
      >
        {isBroken ? (
          <span className={styles["broken"]}>
            <Icon name="warning" size={50} />
          </span>
        ) : (
          <TransformWrapper
            ref={zoom}
            minScale={1}
            maxScale={3}
            doubleClick={{ disabled: true }}
            onPinchStop={({ state, resetTransform }) => state.scale < smallestZoom && void resetTransform()}
          >
            <TransformComponent wrapperClass={styles["frame"]!} contentClass={styles["frame"]!}>
              <PictureImage path={url ? undefined : args.imagePath} url={url} onFail={() => setBroken(true)} />
            </TransformComponent>
          </TransformWrapper>
        )}
      </div>
    </main>
  );
}
