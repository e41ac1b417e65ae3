import { Hono } from "hono";
import { z } from "zod";
import type { CloudEnv } from "../cloud-env.ts";
import { Refusal, badRequest, check, codes, readJson, success } from "../envelope.ts";
import type { Account } from "./accounts.ts";
import { agreements, plainText } from "./agreement-texts.ts";

function findAgreement(id: string) {
  const agreement = agreements.find((one) => one.id === id);
  if (!agreement) throw badRequest("agreement_id: 没有这份协议");
  return agreement;
}

function checkOwner(account: Account, userId: string) {
  if (account.uid !== userId) throw new Refusal(403, codes.badRequest, "user_id: 不是当前登录的用户");
}

export const agreementRoom = () =>
  new Hono<CloudEnv>()
    .post("/agreements/pending", async (c) => {
      const { user_id } = await readJson(c, z.object({ user_id: z.string() }));
      const account = c.get("account");
      checkOwner(account, user_id);
      const pending = agreements.filter(({ id }) => !account.signedAgreements.has(id));
      return success(c, {
        pending_agreements: pending.map(({ id, title, createTime }) => ({
          agreement_id: id,
          title,
          create_time: createTime,
        })),
      });
    })
    .get("/agreements/content", (c) => {
      const { agreement_id } = check(z.object({ agreement_id: z.string() }), c.req.query());
      const agreement = findAgreement(agreement_id);
      return success(c, { title: agreement.title, content: plainText(agreement) });
    })
    .post("/agreements/sign", async (c) => {
      const { agreement_id, user_id } = await readJson(
        c,
        z.object({ agreement_id: z.string(), sign_time: z.int(), user_id: z.string(), ext_params: z.object({}) }),
      );
      const account = c.get("account");
      checkOwner(account, user_id);
      const { id } = findAgreement(agreement_id);
      if (account.signedAgreements.has(id)) throw new Refusal(200, codes.alreadySigned, "已经签署过");
      account.signedAgreements.add(id);
      return success(c);
    });
