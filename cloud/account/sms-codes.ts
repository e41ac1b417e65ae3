import { randomInt } from "node:crypto";
import { Refusal, codes } from "../envelope.ts";

export const cooldownSeconds = 60;
const validMinutes = 5;
const allowedTries = 5;

type Sent = { code: string; at: number; wrongTries: number };

const refusal = (code: number, message: string) => new Refusal(200, code, message);

/** The codes sent by SMS, one for each mobile number. A code works once. */
export class SmsCodes {
  readonly #sent = new Map<string, Sent>();

  create(mobile: string): { code: string; text: string } {
    const last = this.#sent.get(mobile);
    if (last && Date.now() - last.at < cooldownSeconds * 1000) {
      throw refusal(codes.tooFrequent, "请求过于频繁，请稍后再试");
    }
    this.#forgetOld();
    const code = String(randomInt(1_000_000)).padStart(6, "0");
    this.#sent.delete(mobile);
    this.#sent.set(mobile, { code, at: Date.now(), wrongTries: 0 });
    return { code, text: `【Kestrova】验证码 ${code}，${validMinutes} 分钟内有效，请不要告诉别人。` };
  }

  /** The oldest come first. */
  #forgetOld() {
    for (const [mobile, { at }] of this.#sent) {
      if (Date.now() - at <= validMinutes * 60_000) break;
      this.#sent.delete(mobile);
    }
  }

  use(mobile: string, code: string) {
    const sent = this.#sent.get(mobile);
    if (!sent || Date.now() - sent.at > validMinutes * 60_000) {
      throw refusal(codes.wrongNumberOrCode, "验证码有误或已过期");
    }
    if (sent.wrongTries >= allowedTries) throw refusal(codes.tooManyFailures, "错误次数过多，请重新获取验证码");
    if (sent.code !== code) {
      sent.wrongTries += 1;
      throw refusal(codes.wrongNumberOrCode, "验证码有误或已过期");
    }
    this.#sent.delete(mobile);
  }
}
