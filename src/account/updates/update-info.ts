import * as z from "zod/mini";
import { serviceCode } from "../../core/cloud/service-answer.ts";

/** A newer version that the service offers. */
export type UpdateInfo = {
  readonly version: string;
  readonly isForced: boolean;
  readonly updateUrl: string;
  readonly title: string;
  readonly releaseNotes: readonly string[];
  readonly minSupportedVersion: string;
};

const text = z.nullish(z.string());
const answer = z.object({
  data: z.object({ version: text, updateType: text, url: text, title: text, content: text }),
});

/** The lines of a text that say something. */
export const linesOf = (content: string) =>
  content
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line !== "");

/** Nothing when the answer offers no version. Fails when it offers one that can't be read. */
export function updateFromAnswer(body: unknown, clientVersion: string): UpdateInfo | undefined {
  const offered = (body as { data?: { hasUpdate?: unknown } | null } | null | undefined)?.data?.hasUpdate;
  if (offered !== true || serviceCode(body) !== "0") return undefined;
  const { data } = z.parse(answer, body);
  return {
    version: data.version ?? "",
    isForced: (data.updateType ?? "OPTIONAL").toUpperCase() === "FORCE",
    updateUrl: data.url ?? "",
    title: data.title ?? "",
    releaseNotes: linesOf(data.content ?? ""),
    minSupportedVersion: clientVersion,
  };
}
