import { userFolder } from "../../core/user-folder.ts";
import type { Files } from "../../platform/stores/files.ts";

/** Where a user's lifts and floors lie. */
export const floorFolder = ({ documentsDirectory }: Files, userId: string | undefined) =>
  `${userFolder(documentsDirectory, userId)}/floor_detection`;

/** Deletes all that a user has of lifts and floors, also while nobody has opened them. */
export const deleteFloorFiles = (files: Files, userId: string) => files.delete(floorFolder(files, userId));
