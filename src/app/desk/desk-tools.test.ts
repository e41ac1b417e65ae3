import { expect, test } from "vitest";
import { ServiceRegistry } from "../../core/service-registry.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { createDeskTools } from "./desk-tools.ts";

test("a desk that is quicker than the app hears that it starts", async () => {
  const { platform } = await createTestPhone();
  expect(createDeskTools(new ServiceRegistry(), platform).position()).toBe("应用正在启动");
});
