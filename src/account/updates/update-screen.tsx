import { useEffect, useRef, useState } from "react";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { showNoticeDialog } from "../../ui/dialogs/generic-dialog.tsx";
import { useUi } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { TurningRing } from "../../ui/pieces/turning-ring.tsx";
import { askToWait } from "../../ui/tabs/ask-to-wait.ts";
import { safeWebAddress } from "../web/safe-web-address.ts";
import { marketSchemes } from "./app-markets.ts";
import type { UpdateOffer } from "./update-routes.ts";
import styles from "./update-pages.module.css";

/** A newer version. One that is forced is the only way on. */
export function UpdateScreen({ update, onUpdate, onSkip }: UpdateOffer) {
  const { announcer, pages, platform } = useUi();
  const isBusy = useRef(false);
  const [isOpening, setOpening] = useState(false);
  useWholeScreen(update.isForced);

  const openUpdate = async () => {
    if (isBusy.current) return askToWait(announcer);
    isBusy.current = true;
    setOpening(true);
    try {
      await onUpdate();
      const address = safeWebAddress(update.updateUrl, ["http", ...marketSchemes]);
      if (!address || !(await platform.links.open(address))) throw new Error("无法打开更新链接");
    } catch (error) {
      print(() => `UpdateScreen: 打开更新链接失败: ${printed(error)}`);
      const texts = { title: "更新失败", message: "无法打开更新链接，请稍后重试", confirmLabel: "确定" };
      void showNoticeDialog(pages, texts);
    }
    isBusy.current = false;
    setOpening(false);
  };
  return (
    <ScreenFrame
      title={update.title || `新版本 ${update.version}`}
      onBack="none"
      footer={
        <>
          <PushButton look="primary" onPress={openUpdate}>
            立即更新
            {isOpening && <TurningRing />}
          </PushButton>
          {!update.isForced && (
            <PushButton onPress={() => (isBusy.current ? askToWait(announcer) : onSkip())}>暂不更新</PushButton>
          )}
        </>
      }
    >
      {update.releaseNotes.length > 0 && <p className={styles["lines"]}>{update.releaseNotes.join("。\n")}</p>}
    </ScreenFrame>
  );
}

/** The phone's own bars lead nowhere on a page that is the only way on. */
function useWholeScreen(isWanted: boolean) {
  const { system } = useUi().platform;
  useEffect(() => {
    if (!isWanted) return;
    const show = (on: boolean) =>
      void system.showBars(on).catch((error: unknown) => print(() => `UpdateScreen: ${printed(error)}`));
    show(false);
    return () => show(true);
  }, [system, isWanted]);
}
