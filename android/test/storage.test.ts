import { closeSync, mkdtempSync, openSync, rmSync, writeFileSync, writeSync } from "node:fs";
import { tmpdir } from "node:os";
import { afterEach, beforeEach, expect, test } from "vitest";
import { AndroidDatabases } from "../../src/platform/android/android-databases.ts";
import { openAndroidPreferences } from "../../src/platform/android/android-preferences.ts";
import { androidSecureStore } from "../../src/platform/android/android-secure-store.ts";
import type { DatabaseFile, SqlValue } from "../../src/platform/stores/databases.ts";
import { StorageFullError } from "../../src/platform/stores/storage-troubles.ts";
import { openDeskHost } from "./desk-host.ts";

/** How often the phone ends the app in the middle of its work. */
const kills = Number(process.env["KILLS"] ?? 3);

/** The phone's own folder for the app. */
let data: string;
beforeEach(() => void (data = mkdtempSync(`${tmpdir()}/kestrova-`)));
afterEach(() => rmSync(data, { recursive: true, force: true }));

const schema = ["CREATE TABLE notes (text TEXT PRIMARY KEY, size REAL)", "PRAGMA user_version = 1"];
const notes: DatabaseFile = { path: "/documents/notes.db", schema };
const insert = (text: string, size: SqlValue = null) => ({
  sql: "INSERT INTO notes VALUES (?, ?)",
  values: [text, size],
});
const select = { sql: "SELECT * FROM notes ORDER BY text" };

async function start() {
  const phone = await openDeskHost({ data });
  const troubles: string[] = [];
  const databases = new AndroidDatabases(phone.host, (trouble) => troubles.push(trouble));
  const texts = async () => (await databases.transact(notes, [select]))[0]!.rows.map(({ text }) => text as string);
  const files = (method: string, args?: object) => phone.host.call("host/kept_files", method, args);
  return { ...phone, troubles, databases, texts, files };
}

test("a database keeps what it is given, as it is given; a transaction that fails leaves nothing behind", async () => {
  const { databases, close } = await start();
  const written = databases.transact(notes, [
    insert("一'?", 1.5),
    insert("b", 2),
    insert("c"),
    { sql: "DELETE FROM notes WHERE size = ?", values: [2] },
  ]);
  const half = databases.transact(notes, [insert("half"), insert("c")]);
  const read = databases.transact(notes, [
    select,
    { sql: "SELECT text FROM notes WHERE size > ? LIMIT ?", values: [1, 1] },
  ]);
  expect((await written).map(({ changes }) => changes)).toEqual([1, 1, 1, 1]);
  await expect(half).rejects.toThrow(/UNIQUE/);
  expect((await read).map(({ rows }) => rows)).toEqual([
    [
      { text: "c", size: null },
      { text: "一'?", size: 1.5 },
    ],
    [{ text: "一'?" }],
  ]);
  await expect(databases.delete("/../shared_prefs")).rejects.toThrow(/own files/);
  await databases.delete(notes.path);
  expect(await databases.exists(notes.path)).toBe(false);
  close();
});

test.each([
  ["a part of it", 4, 100],
  ["its beginning", 0, 0],
])("a database is made anew when %s is damaged, and keeps what can be read", async (_, page, atLeast) => {
  const first = await start();
  const texts = Array.from({ length: 200 }, (_, index) => `${index} ${"·".repeat(100)}`);
  await first.databases.transact(
    notes,
    texts.map((text) => insert(text)),
  );
  await first.databases.close(notes.path);
  await first.kill();
  const pages = 4 * 4096;
  const file = openSync(`${data}/files/databases${notes.path}`, "r+");
  writeSync(file, Buffer.alloc(pages, 7), 0, pages, page * 4096);
  closeSync(file);

  const later = await start();
  await later.databases.transact(notes, [insert("new")]);
  const left = await later.texts();
  expect(left).toContain("new");
  expect(left.length).toBeGreaterThan(atLeast);
  expect(left.length).toBeLessThan(texts.length);
  expect(later.troubles).toEqual(["damaged"]);
  later.close();
});

test("a conversation without room names the full phone, can still be read, and goes on when there is room", async () => {
  const { databases, troubles, texts, close } = await start();
  const full = { path: notes.path, schema: [...schema, "PRAGMA max_page_count = 10"] };
  await databases.transact(full, [insert("short")]);
  await expect(databases.transact(full, [insert("long".repeat(20_000))])).rejects.toThrow(StorageFullError);
  expect(troubles).toEqual(["full"]);
  expect(await texts()).toEqual(["short"]);
  await databases.transact(full, [insert("again")]);
  expect(await texts()).toEqual(["again", "short"]);
  close();
});

test("settings, secrets and conversations without room name the full phone, and nobody needs room to read", async () => {
  for (const folder of ["shared_prefs", "files"]) writeFileSync(`${data}/${folder}`, "in the way of that folder");
  const { databases, host, troubles, close } = await start();
  const tell = (trouble: string) => void troubles.push(trouble);
  const [preferences, secrets] = [await openAndroidPreferences(host, tell), androidSecureStore(host, tell)];
  expect(await secrets.read("access_token")).toBeUndefined();
  await expect(preferences.set("speed", 1.5)).rejects.toThrow(StorageFullError);
  await expect(secrets.write("access_token", "Bearer 钥匙")).rejects.toThrow(StorageFullError);
  await expect(databases.transact(notes, [insert("a")])).rejects.toThrow(StorageFullError);
  expect(troubles).toEqual(["full", "full", "full"]);
  close();
});

test("a journey that the phone has ended without a word is told at the next start: once, and soon or not at all", async () => {
  const lose = async () => {
    const { host, kill } = await start();
    await host.call("host/journey", "begin", { title: "Kestrova正在导航", body: "点击返回导航界面" });
    await kill();
  };
  const takeLost = async () => {
    const { host, close } = await start();
    const answers = [await host.call("host/journey", "takeLost"), await host.call("host/journey", "takeLost")];
    close();
    return answers;
  };
  expect(await takeLost()).toEqual([false, false]);
  await lose();
  expect(await takeLost()).toEqual([true, false]);
  await lose();
  const twoHoursAgo = Date.now() - 2 * 3_600_000;
  writeFileSync(`${data}/shared_prefs/journey.json`, JSON.stringify({ last_guided: twoHoursAgo }));
  expect(await takeLost()).toEqual([false, false]);
});

test("ended at any moment: what was said to be saved is there at the next start, what was deleted isn't", async () => {
  const [saved, deleted] = [new Set<string>(), new Set<string>()];
  for (let round = 0; round <= kills; round++) {
    const { databases, files, host, kill, texts } = await start();
    const preferences = await openAndroidPreferences(host);
    const kept = {
      database: await texts(),
      files: Object.keys((await files("all")) as object).map((path) => path.slice(1)),
      preferences: [...saved, ...deleted].filter((name) => preferences.get(name) === name),
    };
    for (const [store, names] of Object.entries(kept)) {
      expect(
        [...saved].filter((name) => !names.includes(name)),
        `${store}, lost in round ${round}`,
      ).toEqual([]);
      expect(
        [...deleted].filter((name) => names.includes(name)),
        `${store}, back in round ${round}`,
      ).toEqual([]);
    }

    let isOver = false;
    const end = setTimeout(() => void kill().then(() => (isOver = true)), 30 + Math.random() * 300);
    const work = async () => {
      for (let count = 0; !isOver; count++) {
        const name = `${round}-${count}`;
        const content = Buffer.from(name.repeat(1000)).toString("base64");
        await Promise.all([
          databases.transact(notes, [insert(name)]),
          files("write", { path: `/${name}`, content }),
          preferences.set(name, name),
        ]);
        saved.add(name);
        const [old] = saved;
        if (count % 3 || !old) continue;
        // From now on it may be gone, and once all have answered it must be.
        saved.delete(old);
        const remove = { sql: "DELETE FROM notes WHERE text = ?", values: [old] };
        await Promise.all([
          databases.transact(notes, [remove]),
          files("delete", { path: `/${old}` }),
          preferences.remove(old),
        ]);
        deleted.add(old);
      }
    };
    // Whoever waits for an answer when the phone ends the app waits for ever.
    await Promise.race([
      work(),
      new Promise<void>((resolve) =>
        (function look() {
          if (isOver) resolve();
          else setTimeout(look, 10);
        })(),
      ),
    ]);
    clearTimeout(end);
  }
  console.log(`${kills} ends: ${saved.size} kept, ${deleted.size} deleted`);
}, 600_000);
