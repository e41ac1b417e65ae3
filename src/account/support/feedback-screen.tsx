import { useEffect, useRef, useState } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { logOf } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { settings } from "../../core/settings.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { showConfirmationDialog } from "../../ui/dialogs/generic-dialog.tsx";
import { useUi } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { askToWait } from "../../ui/tabs/ask-to-wait.ts";
import type { CustomerServiceCode } from "./customer-service-code.ts";
import styles from "./feedback-screen.module.css";
import type { WeChatCustomerService } from "./wechat-customer-service.ts";

const log = logOf("FeedbackScreen");

type FeedbackScreenProps = { weChat: WeChatCustomerService; code: CustomerServiceCode };

/** Whom to ask for help: a code for another phone's WeChat, and the way into this one's. */
export function FeedbackScreen({ weChat, code }: FeedbackScreenProps) {
  const { announcer } = useUi();
  const [isInstalled, setInstalled] = useState(true);
  const isBusy = useRef(false);
  const open = useCustomerServiceLink();
  const picture = useNewestCode(code);
  useShownChange((isShown) => isShown && void weChat.isWeChatInstalled().then(setInstalled));

  const contactCustomerService = async () => {
    log("联系客服按钮被点击");
    const opened = await weChat.openCustomerService();
    log(`openWeChatCustomerService 返回 opened=${opened}`);
    if (opened) return;
    const hasWeChat = await weChat.isWeChatInstalled();
    setInstalled(hasWeChat);
    if (hasWeChat) await open();
    else announcer.announce(translateKey("A00220"));
  };
  const press = async () => {
    if (isBusy.current) return askToWait(announcer);
    isBusy.current = true;
    await contactCustomerService();
    isBusy.current = false;
  };
  return (
    <ScreenFrame
      title={translateKey("A00101")}
      isTitleFirst
      footer={
        <PushButton
          look="primary"
          className={isInstalled ? "" : styles["unavailable"]!}
          // It can still be pressed, and then says why nothing comes of it.
          aria-label={translateKey(isInstalled ? "A00217" : "A00220")}
          onPress={press}
        >
          {translateKey("A00217")}
        </PushButton>
      }
    >
      <img className={styles["code"]} {...picture} alt={translateKey("A00218")} />
    </ScreenFrame>
  );
}

/** Opens the customer service's web page. Where nothing can, the person may try once more. */
function useCustomerServiceLink() {
  const { pages, platform } = useUi();
  const open = async () => {
    try {
      return await platform.links.open(settings.customerServiceUrl);
    } catch (error) {
      log(() => `launchUrl 异常: ${printed(error)}`);
      return false;
    }
  };
  return async () => {
    if (await open()) return;
    const texts = { title: translateKey("A00217"), message: translateKey("A00219") };
    const labels = { cancelLabel: translateKey("A00013"), confirmLabel: translateKey("A00221") };
    if (await showConfirmationDialog(pages, { ...texts, ...labels })) await open();
  };
}

/** The stored code at once, and a newer one when it has come. */
function useNewestCode(code: CustomerServiceCode) {
  const { platform } = useUi();
  const ownCode = platform.assets.url("assets/image/customcontact-work-weixin-qr.png");
  const [src, setSource] = useState(ownCode);
  useEffect(() => {
    let isHere = true;
    let address: string | undefined;
    const show = (picture: Blob | undefined) => {
      if (!picture || !isHere) return;
      if (address) URL.revokeObjectURL(address);
      setSource((address = URL.createObjectURL(picture)));
    };
    void code
      .stored()
      .then(show)
      .then(() => code.refresh())
      .then(show);
    return () => {
      isHere = false;
      if (address) URL.revokeObjectURL(address);
    };
  }, [code]);
  return { src, onError: () => setSource(ownCode) };
}
