import type { LoginSdkBehaviour } from "../simulated-login-sdk.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";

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
  return (
    <div>
      <label>
        本机号码一键登录{" "}
        <select
          defaultValue={phone.loginSdk}
          onChange={(event) => (phone.loginSdk = event.target.value as LoginSdkBehaviour)}
        >
          {Object.entries(behaviours).map(([behaviour, name]) => (
            <option key={behaviour} value={behaviour}>
              {name}
            </option>
          ))}
        </select>
      </label>
    </div>
  );
}
