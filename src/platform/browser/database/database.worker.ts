import type { BindableValue, OpfsSAHPoolDatabase } from "@sqlite.org/sqlite-wasm";
import type { DatabaseFile, SqlRow, Statement, StatementResult } from "../../stores/databases.ts";
import { SqlitePool } from "./sqlite-pool.ts";

type Transaction = {
  readonly type: "transact";
  readonly file: DatabaseFile;
  readonly statements: readonly Statement[];
};
export type DatabaseOrder = Transaction | { readonly type: "close" | "exists" | "delete"; readonly path: string };
/** Orders that came in while the last ones were carried out. They are answered together. */
export type DatabaseOrders = { readonly storage: string; readonly orders: readonly DatabaseOrder[] };
export type DatabaseAnswer =
  | { readonly value: StatementResult[] | boolean | void }
  | { readonly error: { readonly name: string; readonly message: string } };

const databases = new Map<string, OpfsSAHPoolDatabase>();
let pool: SqlitePool | undefined;

self.onmessage = async ({ data: { storage, orders } }: MessageEvent<DatabaseOrders>) => {
  const answers: DatabaseAnswer[] = [];
  while (answers.length < orders.length) {
    const [order, ...later] = orders.slice(answers.length) as [DatabaseOrder, ...DatabaseOrder[]];
    try {
      pool ??= await SqlitePool.open(storage);
      if (order.type === "transact") {
        const others = later.findIndex((next) => next.type !== "transact" || next.file.path !== order.file.path);
        const together = [order, ...later.slice(0, others < 0 ? undefined : others)] as Transaction[];
        answers.push(...transactAll(await openDatabase(pool, order.file), together));
      } else {
        answers.push({ value: carryOut(pool, order.type, order.path) });
      }
    } catch (error) {
      answers.push(failure(error));
    }
  }
  self.postMessage(answers);
};

function carryOut(pool: SqlitePool, type: "close" | "exists" | "delete", path: string) {
  if (type === "exists") return pool.exists(path);
  databases.get(path)?.close();
  databases.delete(path);
  if (type === "delete") pool.delete(path);
}

async function openDatabase(pool: SqlitePool, { path, schema }: DatabaseFile) {
  const open = databases.get(path);
  if (open) return open;
  const database = await pool.openFile(path);
  try {
    // Saves take a third of the time that they take with a journal. Without shared memory the log needs the file for itself.
    database.exec("PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL");
    database.exec("PRAGMA foreign_keys = ON");
    if (database.selectValue("PRAGMA user_version") === 0) {
      const statements = schema.map((sql) => ({ sql }));
      atomically(database, () => run(database, statements));
    }
  } catch (error) {
    database.close();
    throw error;
  }
  databases.set(path, database);
  return database;
}

/** What waits is written at one go: a slow disk then never falls far behind. When one spoils it, each goes by itself. */
function transactAll(database: OpfsSAHPoolDatabase, transactions: readonly Transaction[]): DatabaseAnswer[] {
  try {
    return atomically(database, () => transactions.map(({ statements }) => ({ value: run(database, statements) })));
  } catch (error) {
    if (transactions.length === 1) return [failure(error)];
    return transactions.flatMap((transaction) => transactAll(database, [transaction]));
  }
}

function atomically<T>(database: OpfsSAHPoolDatabase, work: () => T) {
  database.exec("BEGIN IMMEDIATE");
  try {
    const result = work();
    database.exec("COMMIT");
    return result;
  } catch (error) {
    try {
      database.exec("ROLLBACK");
    } catch {
      // A full disk has rolled it back already.
    }
    throw error;
  }
}

function run(database: OpfsSAHPoolDatabase, statements: readonly Statement[]) {
  return statements.map(({ sql, values }): StatementResult => {
    const rows: SqlRow[] = [];
    database.exec({ sql, bind: values as BindableValue[], rowMode: "object", resultRows: rows });
    return { rows, changes: database.changes() };
  });
}

function failure(error: unknown): DatabaseAnswer {
  const { name, message } = error as Error;
  return { error: { name, message } };
}
