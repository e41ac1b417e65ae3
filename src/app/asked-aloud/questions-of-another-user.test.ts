import { test } from "vitest";
import { AuthServiceV2 } from "../../account/login/auth-service-v2.ts";
import { casesOf, expectOneSentence, startAppThatHears, type WayOut } from "./test-question.ts";

const waysOut: Record<string, WayOut> = {
  "another user": {
    way: async ({ app, letGo }) => {
      await app.get(AuthServiceV2).loginWithProvider("atauth");
      letGo();
    },
    says: { recording: "", recognising: "", sent: "", answering: "" },
  },
};

// Nothing leads back to the first user: each has an app of their own.
test.each(casesOf(waysOut))("$stage: $name", async (one) => expectOneSentence(await startAppThatHears(), one));
