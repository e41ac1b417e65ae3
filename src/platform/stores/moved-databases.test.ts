import { expect, onTestFinished, test, vi } from "vitest";
import { BrowserDatabases } from "../browser/database/browser-databases.ts";
import type { DatabaseFile, Databases } from "./databases.ts";
import { MovedDatabases } from "./moved-databases.ts";
import { StorageFullError } from "./storage-troubles.ts";

const schema = [
  "CREATE TABLE talks (id TEXT PRIMARY KEY)",
  "CREATE TABLE words (id INTEGER PRIMARY KEY, talk TEXT REFERENCES talks(id), text TEXT)",
  "PRAGMA user_version = 1",
];
const file: DatabaseFile = { path: "/documents/talks.db", schema };
const say = (text: string | null) => ({ sql: "INSERT INTO words (talk, text) VALUES ('a', ?)", values: [text] });

function open() {
  const databases = new BrowserDatabases(crypto.randomUUID());
  onTestFinished(() => databases.stop());
  return databases;
}

async function read(databases: Databases) {
  const [words] = await databases.transact(file, [{ sql: "SELECT * FROM words ORDER BY id" }]);
  return words!.rows.map(({ id, text }) => [id, text]);
}

test("what an earlier version kept elsewhere comes along, once there is room, and goes there", async () => {
  const [earlier, now] = [open(), open()];
  expect(await earlier.hasAny()).toBe(false);
  await earlier.transact(file, [{ sql: "INSERT INTO talks VALUES ('a')" }, say("药房在哪"), say(null)]);

  const full: Databases = {
    transact: () => Promise.reject(new StorageFullError("full")),
    close: (path) => now.close(path),
    exists: (path) => now.exists(path),
    delete: (path) => now.delete(path),
  };
  const trouble = vi.spyOn(globalThis, "reportError").mockImplementation(() => {});
  onTestFinished(() => trouble.mockRestore());
  const onFullPhone = new MovedDatabases(full, earlier);
  await onFullPhone.transact(file, [say("满了")]);
  expect(await read(onFullPhone)).toHaveLength(3);
  expect(trouble).toHaveBeenCalledOnce();

  const moved = new MovedDatabases(now, earlier);
  expect(await moved.exists(file.path)).toBe(true);
  const said = [
    [1, "药房在哪"],
    [2, null],
    [3, "满了"],
  ];
  const [before] = await Promise.all([read(moved), moved.transact(file, [say("新")])]);
  expect(before).toEqual(said);
  expect(await earlier.exists(file.path)).toBe(false);
  expect(await read(now)).toEqual([...said, [4, "新"]]);
  await moved.delete(file.path);
  expect(await moved.exists(file.path)).toBe(false);
});
