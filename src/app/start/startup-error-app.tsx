import type { AppException } from "../../core/app-exception.ts";
import type { Platform } from "../../platform/platform.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { WholeWords } from "../../ui/pieces/whole-words.tsx";
import { useTextScale } from "../use-text-scale.ts";
import styles from "./startup-error-app.module.css";

const hints: Readonly<Record<string, string>> = {
  "2004107": "TTS引擎异常，请在系统设置切换到其他引擎重试，或用微信扫描下方二维码联系客服",
};
const defaultHint = "请用微信扫描下方二维码联系客服";

/** Stands by itself: whatever failed, it needs neither services nor translations. */
export function StartupErrorApp({ error, platform }: { error: AppException; platform: Platform }) {
  useTextScale(platform);
  return (
    <main className={styles["page"]}>
      <h1 ref={(title) => title?.focus()} tabIndex={-1}>
        <WholeWords>应用初始化失败</WholeWords>
      </h1>
      <p className={styles["code"]}>
        <span aria-hidden="true">错误码：{error.code}</span>
        <span className="visually-hidden">错误码 {error.code}</span>
      </p>
      <p className={styles["hint"]}>
        <WholeWords>{hints[error.code] ?? defaultHint}</WholeWords>
      </p>
      <img src={platform.assets.url("assets/image/customcontact-work-weixin-qr.png")} alt="客服二维码" />
      <PushButton className={styles["exit"]!} onPress={() => void platform.system.exit()}>
        退出应用
      </PushButton>
    </main>
  );
}
