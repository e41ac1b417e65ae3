import type { StorageTrouble } from "../../platform/stores/storage-troubles.ts";
import type { Announcer } from "../announcer.ts";

const sentences: Readonly<Record<StorageTrouble, string>> = {
  full: "手机存储空间不足，新的内容无法保存，请清理手机",
  damaged: "部分以前的对话已损坏，无法恢复",
};
/** A photo alone writes several times. In milliseconds. */
const silence = 60_000;

/** Tells of what befalls the phone's stores, whatever the user is doing, and not each time. */
export function storageNews(announcer: Announcer) {
  const told = new Map<StorageTrouble, number>();
  return (trouble: StorageTrouble) => {
    if (performance.now() - (told.get(trouble) ?? -silence) < silence) return;
    told.set(trouble, performance.now());
    announcer.announce(sentences[trouble]);
  };
}
