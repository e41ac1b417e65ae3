import * as z from "zod/mini";
import { AuthException } from "./auth-exception.ts";
import { textForm, type UserProfile } from "./user-profile.ts";

const userInfo = z.object({
  uid: textForm,
  nickname: textForm,
  masked_mobile: textForm,
  is_first_login: z.optional(z.unknown()),
});

export type LoginMethod = { readonly auth_type: "atauth" | "sms"; readonly provider: "aliyun" | "sms" };

/** The profile that is stored after a login, from the "user_info" of the service's answer. */
export function profileFromLogin(answer: unknown, { auth_type, provider }: LoginMethod): UserProfile {
  if (answer === undefined || answer === null) throw new AuthException("后台返回的用户信息为空");
  const { uid, nickname, masked_mobile, is_first_login } = userInfo.parse(typeof answer === "object" ? answer : {});
  if (!uid) throw new AuthException("后台返回的用户ID(uid)为空或无效");
  if (!nickname) throw new AuthException("后台返回的用户昵称(nickname)为空或无效");
  return {
    userId: uid,
    phone: masked_mobile,
    nickname,
    extraData: {
      auth_type,
      is_first_login: is_first_login === true,
      masked_mobile,
      provider,
      login_time: new Date().toISOString(),
    },
  };
}
