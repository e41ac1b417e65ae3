import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import { streamSSE } from "hono/streaming";
import { z } from "zod";
import manifest from "../../package.json" with { type: "json" };
import { type Accounts, maskMobile, mobileOf } from "../account/accounts.ts";
import { agreements } from "../account/agreement-texts.ts";
import type { CloudEnv } from "../cloud-env.ts";
import { check, readJson, success } from "../envelope.ts";
import type { SpeechTexts } from "../speech/speech-texts.ts";
import { type Clocks, clockForm } from "../transit/transit-room.ts";
import { type Updates, updateForm } from "../updates.ts";
import { type Faults, faultForm } from "./faults.ts";
import type { PhoneMessages } from "./phone-messages.ts";
import type { ReceivedCalls } from "./received-calls.ts";

type Desk = {
  readonly accounts: Accounts;
  readonly messages: PhoneMessages;
  readonly faults: Faults;
  readonly texts: SpeechTexts;
  readonly updates: Updates;
  readonly clocks: Clocks;
  readonly received: ReceivedCalls;
};

/** What a phone's stores hold after consent, a login and the signing of every agreement. */
function storesOfUser(accounts: Accounts, name: string, phone: string) {
  const { account, token } = accounts.logIn(mobileOf(`${phone} ${name}`), name);
  for (const { id } of agreements) account.signedAgreements.add(id);
  const mobile = maskMobile(account.mobile);
  const userInfo = {
    user_id: account.uid,
    phone: mobile,
    nickname: account.nickname,
    extra_data: {
      auth_type: "sms",
      is_first_login: false,
      masked_mobile: mobile,
      provider: "sms",
      login_time: new Date().toISOString(),
    },
  };
  return {
    preferences: {
      privacy_consent_agreed: true,
      app_initialized_flag: true,
      has_entered_one_click_login_error_screen: false,
      last_intro_shown_version: manifest.version,
    },
    secrets: {
      access_token: `Bearer ${token}`,
      user_info: JSON.stringify(userInfo),
      session_id: randomUUID(),
      device_id: randomUUID(),
    },
  };
}

/** What the desk beside a simulated phone, a test or the console sets and asks. */
export const deskControls = ({ accounts, messages, faults, texts, updates, clocks, received }: Desk) =>
  new Hono<CloudEnv>()
    .get("/messages", (c) =>
      streamSSE(c, async (out) => {
        // The first bytes tell the client that the stream is open.
        await out.write(": open\n\n");
        const stop = messages.listen(c.get("phone"), (message) => void out.writeSSE({ data: JSON.stringify(message) }));
        await new Promise<void>((resolve) => out.onAbort(resolve));
        stop();
      }),
    )
    .post("/faults", async (c) => {
      faults.add(c.get("phone"), await readJson(c, faultForm));
      return success(c);
    })
    .delete("/faults", (c) => {
      faults.clear(c.get("phone"));
      return success(c);
    })
    .post("/speech", async (c) => {
      const form = await readJson(c, z.strictObject({ texts: z.array(z.string()) }));
      texts.set(c.get("phone"), form.texts);
      return success(c);
    })
    .post("/update", async (c) => {
      updates.set(c.get("phone"), await readJson(c, updateForm));
      return success(c);
    })
    .post("/clock", async (c) => {
      const { time } = await readJson(c, clockForm);
      if (time === null) clocks.delete(c.get("phone"));
      else clocks.set(c.get("phone"), time);
      return success(c);
    })
    .get("/received", (c) => {
      const { path } = check(z.object({ path: z.string() }), c.req.query());
      return c.json(received.last(c.get("phone"), path));
    })
    .post("/users/:name", (c) => c.json(storesOfUser(accounts, c.req.param("name"), c.get("phone"))));
