import type { PageProps } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import styles from "./privacy-agreement-dialog.module.css";

/** The terms of the phone operator, who vouches for the number in a one-click login. */
export function PrivacyAgreementDialog({ close }: PageProps<undefined, boolean>) {
  return (
    <ScreenFrame title="隐私协议" onBack={() => close(false)}>
      <div className={styles["content"]}>
        <p className={styles["terms"]}>{"已阅读同意\n中国移动认证服务条款"}</p>
        <p className={styles["names"]}>用户协议 隐私政策</p>
        <PushButton look="primary" onPress={() => close(true)}>
          继续
        </PushButton>
        <PushButton look="link" onPress={() => close(false)}>
          取消
        </PushButton>
      </div>
    </ScreenFrame>
  );
}
