import { useEffect, useRef, useState } from "react";
import { Button } from "react-aria-components";
import { translateKey, translateListItem } from "../../../core/language/translations.ts";
import { ModalRoute } from "../../../ui/dialogs/modal-route.tsx";
import { Icon } from "../../../ui/icons/icon.tsx";
import { useUi, type PageProps } from "../../../ui/pages/page-context.ts";
import type { PageStack } from "../../../ui/pages/page-stack.ts";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import { webPageRoute } from "../../web/web-page-route.ts";
import { AgreementLinks } from "./agreement-links.tsx";
import styles from "./sms-login-screen.module.css";

/** Asks for the consent that the login needs. Everything but a yes is a no. */
export async function askForAgreement(pages: PageStack): Promise<boolean> {
  return (await pages.openDialog("AgreementDialog", AgreementDialog, undefined)) ?? false;
}

function AgreementDialog({ close }: PageProps<undefined, boolean>) {
  const { pages } = useUi();
  const sentence = useRef<HTMLParagraphElement>(null);
  const [isCloseRead, setCloseRead] = useState(false);
  useEffect(() => {
    sentence.current?.focus();
    // The screen reader begins with what is asked, not with the way out above it.
    const timer = setTimeout(() => setCloseRead(true), 1000);
    return () => clearTimeout(timer);
  }, []);
  return (
    <ModalRoute label="登录协议" isDismissable={false} onClose={() => close(false)}>
      <div className={styles["dialogTop"]} aria-hidden={!isCloseRead}>
        <Button
          className={styles["close"]!}
          aria-label="关闭"
          excludeFromTabOrder={!isCloseRead}
          onPress={() => close(false)}
        >
          <Icon name="close" size={28} />
        </Button>
      </div>
      <p ref={sentence} tabIndex={-1} className={styles["sentence"]}>
        {translateListItem("A00004", 0)}{" "}
        <AgreementLinks
          onOpen={(page) => {
            close(false);
            void pages.open(webPageRoute, page);
          }}
        />
      </p>
      <PushButton look="primary" className={styles["wide"]!} onPress={() => close(true)}>
        {translateKey("A00015")}
      </PushButton>
    </ModalRoute>
  );
}
