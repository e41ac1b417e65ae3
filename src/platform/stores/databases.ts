export type SqlValue = string | number | null;
export type SqlRow = Readonly<Record<string, SqlValue>>;
/** SQL as it was written, with a "?" for each value. */
export type Statement = { readonly sql: string; readonly values?: readonly SqlValue[] };
/** What a statement read, and how many rows it changed. */
export type StatementResult = { readonly rows: readonly SqlRow[]; readonly changes: number };

export type DatabaseFile = {
  /** Absolute, as for other files. */
  readonly path: string;
  /** Makes a new database. The last statement sets its `user_version`, which is 0 until then. */
  readonly schema: readonly string[];
};

/** Each after those that it refers to. */
export const tablesOf = ({ schema }: DatabaseFile) =>
  schema.flatMap((sql) => /^CREATE TABLE (\w+)/.exec(sql)?.[1] ?? []);

export function insertion(table: string, row: SqlRow, verb = "INSERT"): Statement {
  const columns = Object.keys(row);
  const places = columns.map(() => "?").join();
  return { sql: `${verb} INTO ${table} (${columns.join()}) VALUES (${places})`, values: Object.values(row) };
}

/** SQLite databases. Calls are carried out in the order in which they are made, so nobody has to wait between them. */
export interface Databases {
  /** All of the statements, or none. Opens the database, and makes it, when it is not open. */
  transact(file: DatabaseFile, statements: readonly Statement[]): Promise<StatementResult[]>;
  close(path: string): Promise<void>;
  exists(path: string): Promise<boolean>;
  /** With the files that SQLite keeps beside it. */
  delete(path: string): Promise<void>;
}

/** The app runs twice, and the other one has the databases. */
export class DatabasesInUseError extends Error {
  override name = "DatabasesInUseError";
}
