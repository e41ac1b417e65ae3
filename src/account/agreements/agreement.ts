import { jsonMap, type JsonMap } from "../../core/configuration/safe-json-parser.ts";

/** An agreement that waits for the user's signature. */
export type PendingAgreement = {
  readonly agreementId: string;
  readonly title: string;
  /** Only its order counts. */
  readonly createTime: number;
};

export type AgreementContent = { readonly title: string; readonly content: string };

export function readPendingAgreement(json: unknown): PendingAgreement {
  const fields = requireObject(json);
  return {
    agreementId: text(fields, "agreement_id", "AgreementID"),
    title: text(fields, "title", "Title"),
    createTime: wholeNumber(fields["create_time"] ?? fields["CreateTime"]),
  };
}

export function readAgreementContent(json: unknown): AgreementContent {
  const fields = requireObject(json);
  return { title: text(fields, "title", "Title"), content: text(fields, "content", "Content") };
}

function requireObject(value: unknown) {
  const fields = jsonMap(value);
  if (!fields) throw new TypeError(`No JSON object: ${JSON.stringify(value)}`);
  return fields;
}

/** The service spells its fields in two ways, and sends some texts as numbers. */
function text(fields: JsonMap, key: string, otherKey: string) {
  const value = fields[key] ?? fields[otherKey] ?? "";
  return typeof value === "object" ? JSON.stringify(value) : String(value as string);
}

function wholeNumber(value: unknown) {
  if (typeof value === "number") return Math.trunc(value);
  return typeof value === "string" && /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : 0;
}
