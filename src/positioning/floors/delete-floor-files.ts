import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { userFolder } from "../../core/user/user-folder.ts";
import type { Files } from "../../platform/stores/files.ts";

/** Where a user's lifts and floors lie. */
export const floorFolder = ({ documentsDirectory }: Files, userId: string | undefined) =>
  `${userFolder(documentsDirectory, userId)}/floor_detection`;

/**
 * Deletes all that a user has of lifts and floors, also when nobody has opened them. False when it failed. Who is still signed
 * in keeps seeing them until they have left.
 */
export async function deleteFloorFiles(files: Files, userId: string) {
  try {
    await files.delete(floorFolder(files, userId));
    print(`BuildingDataService: 已清理用户数据 - ${userId}`);
    return true;
  } catch (error) {
    print(() => `BuildingDataService: 清理用户数据失败 - ${printed(error)}`);
    return false;
  }
}
