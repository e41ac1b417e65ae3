import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SimulatedNetwork } from "../../platform/simulated/simulated-network.ts";
import { noteNetworkLosses, requireNetwork } from "./network-connection.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Milliseconds until it was told. */
async function told(network: SimulatedNetwork) {
  const asked = performance.now();
  const answer = requireNetwork(network).then(
    () => "connected",
    ({ code }) => code as string,
  );
  await vi.runAllTimersAsync();
  return [await answer, performance.now() - asked];
}

test("a moment without a network is outlasted; whoever has had none for longer is told at once", async () => {
  const network = new SimulatedNetwork(false, "phone");
  noteNetworkLosses(network);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await told(network)).toEqual(["NETWORK_NOT_CONNECTED", 0]);

  network.setOnline(true);
  expect(await told(network)).toEqual(["connected", 0]);
  network.setOnline(false);
  setTimeout(() => network.setOnline(true), 1500);
  expect(await told(network)).toEqual(["connected", 2000]);

  network.setOnline(false);
  expect(await told(network)).toEqual(["NETWORK_NOT_CONNECTED", 3000]);
  expect(await told(network)).toEqual(["NETWORK_NOT_CONNECTED", 0]);
});
