import { accountModule } from "../account/account-module.ts";
import { chatModule } from "../chat/chat-module.ts";
import { floorsModule } from "../navigation/floors/floors-module.ts";
import { navigationModule } from "../navigation/navigation-module.ts";
import type { FeatureModule } from "../ui/modules/feature-module.ts";
import { visionModule } from "../vision/vision-module.ts";

/** In the order in which their scripts are fetched once the first screen stands. */
export const featureList: readonly FeatureModule[] = [
  visionModule,
  chatModule,
  navigationModule,
  floorsModule,
  accountModule,
];
