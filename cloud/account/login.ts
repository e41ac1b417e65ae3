import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import type { Context } from "hono";
import { z } from "zod";
import type { CloudEnv } from "../cloud-env.ts";
import type { PhoneMessages } from "../desk/phone-messages.ts";
import { isFromThisMachine } from "../desk/this-desk.ts";
import { Refusal, codes, readJson, success } from "../envelope.ts";
import { type Accounts, type Login, loginSeconds, maskMobile, mobileOf, tokenIn } from "./accounts.ts";
import { type SmsCodes, cooldownSeconds } from "./sms-codes.ts";

const mobileForm = /^1[3-9]\d{9}$/;

function answerLogin(c: Context, { account, token, isFirstLogin }: Login) {
  return success(c, {
    access_token: token,
    expires_in: loginSeconds,
    device_id: c.req.header("X-Device-ID") ?? randomUUID(),
    user_info: {
      uid: account.uid,
      nickname: account.nickname,
      is_first_login: isFirstLogin,
      masked_mobile: maskMobile(account.mobile),
    },
  });
}

/**
 * A simulated phone's login token is "local-" and anything; one that goes on with a mobile number logs that number in. Nobody has
 * checked it, so that it counts on this machine only.
 */
function mobileOfToken(loginToken: string, c: Context<CloudEnv>): string {
  if (!loginToken.startsWith("local-") || !isFromThisMachine(c))
    throw new Refusal(401, codes.loginInvalid, "登录凭证无效");
  return /^local-(1[3-9]\d{9})(?!\d)/.exec(loginToken)?.[1] ?? mobileOf(c.get("phone"));
}

export function login(accounts: Accounts, smsCodes: SmsCodes, messages: PhoneMessages, print: (line: string) => void) {
  return new Hono<CloudEnv>()
    .post("/auth/login", async (c) => {
      const { auth } = await readJson(c, z.object({ auth: z.object({ login_token: z.string() }) }));
      return answerLogin(c, accounts.logIn(mobileOfToken(auth.login_token, c)));
    })
    .post("/auth/otp/request", async (c) => {
      const { mobile } = await readJson(c, z.object({ mobile: z.string() }));
      if (!mobileForm.test(mobile)) throw new Refusal(200, codes.wrongNumberOrCode, "手机号有误");
      const { code, text } = smsCodes.create(mobile);
      print(`SMS code: ${code}`);
      const number = maskMobile(mobile);
      messages.send(c.get("phone"), { number, text, code });
      return success(c, { masked_mobile: number, cooldown_seconds: cooldownSeconds });
    })
    .post("/auth/otp/verify", async (c) => {
      const { mobile, code } = await readJson(c, z.object({ mobile: z.string(), code: z.string() }));
      smsCodes.use(mobile, code);
      return answerLogin(c, accounts.logIn(mobile));
    })
    .post("/auth/logout", async (c) => {
      const { logout_all } = await readJson(c, z.object({ logout_all: z.boolean() }));
      if (logout_all) accounts.logOutEverywhere(c.get("account"));
      else accounts.logOut(tokenIn(c.req.header("Authorization")));
      return success(c);
    })
    .post("/auth/delete", async (c) => {
      await readJson(c, z.object({ reason: z.string() }));
      accounts.delete(c.get("account"));
      return success(c);
    })
    .get("/user/profile", (c) => {
      const { uid, nickname, mobile } = c.get("account");
      return success(c, { uid, nickname, masked_mobile: maskMobile(mobile) });
    });
}
