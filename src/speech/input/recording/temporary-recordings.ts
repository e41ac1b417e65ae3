import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import type { Files } from "../../../platform/stores/files.ts";
import { recorderError } from "./recorder-errors.ts";

const names = { recording: "aac", temp: "pcm", segment: "aac" } as const;
const ownFile = /\/(?:recording|temp|segment)_[\da-f-]{36}\.(?:aac|pcm)$/;

/** The user's voice in files: each has one owner, who deletes it. */
export class TemporaryRecordings {
  constructor(private readonly files: Files) {}

  path(kind: keyof typeof names, id: string, ending: "aac" | "pcm" = names[kind]) {
    return `${this.files.temporaryDirectory}/${kind}_${id}.${ending}`;
  }

  requireFolder(failure: string) {
    if (this.files.temporaryDirectory === "") throw recorderError(failure, "临时目录路径为空");
  }

  async delete(path: string | undefined) {
    if (path === undefined || !this.files.exists(path)) return;
    try {
      await this.files.delete(path);
      print(() => `🗑️ 临时文件已删除: ${path}`);
    } catch (error) {
      print(() => `⚠️ 删除临时文件失败: ${printed(error)}`);
    }
  }

  /** What is there when the app starts belongs to nobody: the app was ended while it listened. */
  async clearLeftOvers() {
    for (const path of this.files.list(this.files.temporaryDirectory)) if (ownFile.test(path)) await this.delete(path);
  }
}
