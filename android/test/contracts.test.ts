import { afterAll, beforeAll, describe, test } from "vitest";
import { keepContract } from "../../src/platform/contracts/contract.ts";
import { hostContracts } from "../../src/platform/contracts/host-contracts.ts";
import { openDeskHost } from "./desk-host.ts";

let phone: Awaited<ReturnType<typeof openDeskHost>>;
beforeAll(async () => void (phone = await openDeskHost()));
afterAll(() => phone.close());

describe.each(hostContracts)("$channel", (contract) => {
  test.each(Object.entries(contract.cases))("%s", (_, steps) => keepContract(phone, contract, steps));
});
