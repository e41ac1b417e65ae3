import { describe, test } from "vitest";
import { createTestPhone } from "../simulated/test-phone.ts";
import { keepContract, type PhoneAct } from "./contract.ts";
import { hostContracts } from "./host-contracts.ts";

async function openPhone() {
  const phone = await createTestPhone();
  phone.speechSpeed = 5;
  const act = ([name, ...args]: PhoneAct) => {
    if (name === "setInstalled") phone.apps.installed[args[1] ? "add" : "delete"]("weixin");
    else if (name === "setStorageFull") phone.photoLibrary.isFull = args[0] as boolean;
    else if (name === "openQuickAction") phone.openQuickAction({ intentName: args[0] as string });
    else (phone[name] as (value: unknown) => void)(args[0]);
  };
  return { channels: phone.platform.channels, act };
}

describe.each(hostContracts)("$channel", (contract) => {
  test.each(Object.entries(contract.cases))("%s", async (_, steps) => {
    await keepContract(await openPhone(), contract, steps);
  });
});
