import { median, repeat, type Measurement } from "../measurement.ts";

/** The local cloud's plans by bus and metro, asked through the app's own connection. */
const rides: Measurement = async ({ openApp }) => {
  const page = await openApp();
  const ask = () =>
    page.evaluate(async () => {
      const { secrets } = await (await fetch("/local/users/ming", { method: "POST" })).json();
      const query = new URLSearchParams({ origin: "120.116500,31.191500", destination: "120.133000,31.202500" });
      for (const [key, value] of Object.entries({ city1: "0000", city2: "0000", strategy: "0" })) query.set(key, value);
      const start = performance.now();
      const headers = { Authorization: secrets.access_token as string };
      await (await fetch(`/api/v1/navigation/direction/transit?${query}`, { headers })).json();
      return performance.now() - start;
    });
  const first = await ask();
  return [
    ["routes by bus and metro through half the town", median(await repeat(15, ask)), "ms"],
    ["the same when somebody first asks", first, "ms"],
  ];
};
export default rides;
