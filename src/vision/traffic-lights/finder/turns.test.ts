import { expect, test } from "vitest";
import { Turns, type TurnKind } from "./turns.ts";

test("a live picture and a photo take turns, the live one first, and a failure holds nobody up", async () => {
  const turns = new Turns();
  const order: string[] = [];
  const scan = async (kind: TurnKind) => {
    for (const piece of [1, 2, 3]) await turns.take(kind, () => order.push(`${kind} ${piece}`));
  };
  const photo = scan("photo");
  const failing = turns.take("photo", () => {
    throw new Error("broken");
  });
  await Promise.all([photo, scan("live"), expect(failing).rejects.toThrow("broken")]);
  expect(order).toEqual(["live 1", "photo 1", "live 2", "live 3", "photo 2", "photo 3"]);
});
