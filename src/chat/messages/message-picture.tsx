import { useEffect, useState } from "react";
import { print } from "../../core/print.ts";
import { toThumbnailImagePath } from "../../conversations/messages/image-file-variants.ts";
import type { ImagePart } from "../../conversations/messages/message-part.ts";
import type { Files } from "../../platform/stores/files.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { useUi } from "../../ui/pages/page-context.ts";
import { TurningRing } from "../../ui/pieces/turning-ring.tsx";
import { PictureImage } from "../preview/picture-image.tsx";
import styles from "./message-picture.module.css";

const preferThumbnailImage = (files: Pick<Files, "exists">, path: string) => {
  const small = toThumbnailImagePath(path);
  return files.exists(small) ? small : path;
};

type MessagePictureProps = {
  picture: ImagePart;
  isOwn: boolean;
  /** Why the picture can't be seen: it stands in its place. */
  fault: string | undefined;
  onFault: (text: string) => void;
};

/** Small, as it stands in the list. The user's own picture is a file first, the assistant's an address. */
export function MessagePicture({ picture, isOwn, fault, onFault }: MessagePictureProps) {
  const { files } = useUi().platform;
  const [isLoaded, setLoaded] = useState(false);
  const [isLandscape, setLandscape] = useState((picture.width ?? 0) > (picture.height ?? 0));
  const { filePath, imageUrl } = picture;
  const path = filePath && (isOwn || !imageUrl) ? filePath : undefined;
  const isLost = isOwn && path !== undefined && !files.exists(path);
  const hasNothing = !path && !imageUrl;
  useEffect(() => {
    if (isLost) print(() => `图片文件不存在: ${path}`);
    if (isLost || hasNothing) onFault(isLost ? "图片文件已丢失" : "图片加载失败");
  }, [isLost, hasNothing, path, onFault]);

  const look = `${styles["picture"]} ${styles[path ? "file" : "web"]} ${isOwn ? styles["own"] : ""}`;
  if (fault) {
    return (
      <span className={`${look} ${styles["fault"]}`}>
        <Icon name="warning" size={48} />
        {fault}
      </span>
    );
  }
  return (
    <span className={look} data-landscape={isLandscape || undefined}>
      {!isLoaded && !path && (
        <span className={styles["loading"]}>
          <TurningRing />
          加载中...
        </span>
      )}
      <PictureImage
        path={path && preferThumbnailImage(files, path)}
        url={imageUrl}
        onLoad={({ naturalWidth, naturalHeight }) => {
          setLandscape(naturalWidth > naturalHeight);
          setLoaded(true);
        }}
        onFail={(reason) => {
          print(() => `图片加载失败: ${path ?? "网络图片"}, 错误: ${reason}`);
          onFault(path && isOwn ? "图片文件已丢失" : "图片加载失败");
        }}
      />
    </span>
  );
}
