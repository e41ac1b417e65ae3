import { expect, test } from "vitest";
import { KeptPreferences } from "./kept-preferences.ts";

test("whoever sets a value that is still on its way to the disk hears, too, that it never got there", async () => {
  const disk = Promise.withResolvers<void>();
  const preferences = new KeptPreferences([], () => disk.promise);
  const changes = [preferences.set("consent", true), preferences.set("consent", true)];
  expect(preferences.get("consent")).toBe(true);
  disk.reject(new Error("full"));
  expect(await Promise.allSettled(changes)).toMatchObject([{ status: "rejected" }, { status: "rejected" }]);
  expect(preferences.get("consent")).toBeUndefined();
});
