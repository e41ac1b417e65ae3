import { createHash, randomBytes } from "node:crypto";
import type { MiddlewareHandler } from "hono";
import type { CloudEnv } from "../cloud-env.ts";
import { Refusal, codes } from "../envelope.ts";

export type Account = {
  readonly uid: string;
  readonly mobile: string;
  readonly nickname: string;
  readonly signedAgreements: Set<string>;
};

export type Login = { readonly account: Account; readonly token: string; readonly isFirstLogin: boolean };

export const loginSeconds = 30 * 24 * 3600;

export const maskMobile = (mobile: string) => `${mobile.slice(0, 3)}****${mobile.slice(-4)}`;

/** The same seed always gives the same number, so that a phone finds its account again after a restart. */
export function mobileOf(seed: string): string {
  const digits = createHash("sha256").update(seed).digest().readUInt32BE() % 1e9;
  return `13${String(digits).padStart(9, "0")}`;
}

export class Accounts {
  readonly #byMobile = new Map<string, Account>();
  /** Those of a deleted account stay without one: its phones are told why they are no longer known. */
  readonly #sessions = new Map<string, { account?: Account | undefined; ends: number }>();

  logIn(mobile: string, nickname = `用户${mobile.slice(-4)}`): Login {
    const known = this.#byMobile.get(mobile);
    const account = known ?? {
      uid: createHash("sha256").update(`uid ${mobile}`).digest("hex").slice(0, 16),
      mobile,
      nickname,
      signedAgreements: new Set<string>(),
    };
    this.#byMobile.set(mobile, account);
    const token = randomBytes(24).toString("hex");
    this.#sessions.set(token, { account, ends: Date.now() + loginSeconds * 1000 });
    return { account, token, isFirstLogin: !known };
  }

  logOut(token: string) {
    this.#sessions.delete(token);
  }

  logOutEverywhere(account: Account) {
    for (const [token, session] of this.#sessions) if (session.account === account) this.#sessions.delete(token);
  }

  delete(account: Account) {
    for (const session of this.#sessions.values()) if (session.account === account) session.account = undefined;
    this.#byMobile.delete(account.mobile);
  }

  accountOf(token: string): Account | undefined {
    const session = this.#sessions.get(token);
    return session && session.ends > Date.now() ? session.account : undefined;
  }

  hasLostAccount(token: string) {
    const session = this.#sessions.get(token);
    return session !== undefined && session.account === undefined;
  }
}

const loginInvalid = new Refusal(401, codes.loginInvalid, "登录已失效，请重新登录");
const accountDeleted = new Refusal(401, codes.loginInvalid, "账号已注销", { account: "deleted" });

export const tokenIn = (authorization: string | undefined) => /^Bearer (\S+)$/.exec(authorization ?? "")?.[1] ?? "";

export function requireLogin(accounts: Accounts): MiddlewareHandler<CloudEnv> {
  return async (c, next) => {
    const token = tokenIn(c.req.header("Authorization"));
    const account = accounts.accountOf(token);
    if (!account) throw accounts.hasLostAccount(token) ? accountDeleted : loginInvalid;
    c.set("account", account);
    await next();
  };
}
