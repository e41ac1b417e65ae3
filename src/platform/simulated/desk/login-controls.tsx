import type { LoginSdkBehaviour } from "../simulated-login-sdk.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { LabelledChoice } from "./labelled-choice.tsx";
import { useWatched } from "./use-watched.ts";

const behaviours: Record<LoginSdkBehaviour, string> = {
  success: "确认登录",
  cancel: "取消",
  otherMethod: "选择其他登录方式",
  noNetwork: "没有移动网络",
  unavailable: "运营商不可用",
  privacyNotChecked: "没有勾选协议",
  silent: "没有反应",
};

export function LoginControls({ phone }: { phone: SimulatedPhone }) {
  const loginSdk = useWatched(() => phone.loginSdk);
  return (
    <div>
      <LabelledChoice
        label="本机号码一键登录"
        names={behaviours}
        value={loginSdk}
        onChoose={(behaviour) => (phone.loginSdk = behaviour)}
      />
    </div>
  );
}
