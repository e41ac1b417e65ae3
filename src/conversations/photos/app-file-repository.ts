import { signedInUserId, type AuthStates } from "../../core/user/auth-states.ts";
import { logOf, print } from "../../core/print.ts";
import { userFolder } from "../../core/user/user-folder.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";

const log = logOf("AppFileRepository");

/** Whose photos they are: the names of their folders. */
export type FileSubCategory = "lookout" | "card" | "ocr";

/** Keeps photos, each user's by kind and day. */
export class AppFileRepository {
  private currentUserId: string | undefined;
  /** No two files bear the same time, not even while the first is still being written. */
  private lastTime = 0;

  constructor(
    private readonly files: Files,
    authStates: AuthStates,
  ) {
    this.currentUserId = signedInUserId(authStates.currentState);
    authStates.onAuthState((state) => {
      const id = signedInUserId(state);
      if (id === this.currentUserId) return;
      this.currentUserId = id;
      log(() => `用户切换 -> ${printed(id)}`);
    });
    log(() => `初始化完成，当前用户: ${printed(this.currentUserId)}`);
  }

  userRootPath(userId: string | undefined) {
    return userFolder(this.files.documentsDirectory, userId);
  }

  /** With everything that the app's rooms keep there. Gives the number of files. */
  async deleteUserDirectory(userId: string) {
    const path = this.userRootPath(userId);
    try {
      const { length: count } = this.files.list(path);
      if (count === 0) log(() => `用户目录不存在 - ${path}`);
      // Empty folders bear the user's id, too.
      await this.files.delete(path);
      if (count > 0) print(() => `✅ AppFileRepository: 已删除用户目录 ${path}，清理了 ${count} 个文件`);
      return count;
    } catch (error) {
      print(() => `❌ AppFileRepository: 清理用户文件失败 - ${printed(error)}`);
      throw error;
    }
  }

  /** The present user's folder of today. */
  categoryDirectory(category: FileSubCategory) {
    const now = new Date();
    const twoDigits = (value: number) => String(value).padStart(2, "0");
    const day = [now.getFullYear(), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())].join("/");
    return `${this.userRootPath(this.currentUserId)}/image/${category}/${day}`;
  }

  /** Takes the file away from where it is. Gives its new path, or nothing when it could not be filed. */
  async moveFileToDirectory(category: FileSubCategory, source: string): Promise<string | undefined> {
    if (!this.files.exists(source)) {
      print(() => `源文件不存在: ${source}`);
      return undefined;
    }
    const target = this.freePathFor(source, this.categoryDirectory(category));
    try {
      await this.files.move(source, target);
    } catch (error) {
      print(() => `移动文件失败: ${printed(error)}`);
      return undefined;
    }
    print(() => `文件已移动到: ${target}`);
    return target;
  }

  private freePathFor(source: string, folder: string) {
    const extension = /\.[^./]*$/.exec(source)?.[0] ?? "";
    const path = (time: number) => `${folder}/file_${time}${extension}`;
    this.lastTime = Math.max(Date.now(), this.lastTime + 1);
    while (this.files.exists(path(this.lastTime))) this.lastTime++;
    return path(this.lastTime);
  }
}
