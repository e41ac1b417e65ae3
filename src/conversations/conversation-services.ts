import { authStatesKey } from "../core/user/auth-states.ts";
import type { ServiceRegistry } from "../core/service-registry.ts";
import { UserData } from "../core/user/user-data.ts";
import type { Platform } from "../platform/platform.ts";
import { ConversationManagerV2 } from "./conversation-manager-v2.ts";
import { AppFileRepository } from "./photos/app-file-repository.ts";
import { ImageSaverService } from "./photos/image-saver-service.ts";
import { SqliteConversationStorage } from "./storage/sqlite-conversation-storage.ts";

export function registerConversationServices(registry: ServiceRegistry, { databases, files, channels }: Platform) {
  const { registerLazySingleton: one } = registry;
  one(ConversationManagerV2, (get) => {
    const storage = new SqliteConversationStorage(databases, files.documentsDirectory);
    const manager = new ConversationManagerV2(storage, files, get(authStatesKey));
    get(UserData).join("对话", manager);
    return manager;
  });
  one(AppFileRepository, (get) => new AppFileRepository(files, get(authStatesKey)));
  one(ImageSaverService, () => new ImageSaverService(files, channels));
}
