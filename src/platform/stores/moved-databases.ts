import { insertion, tablesOf, type DatabaseFile, type Databases, type Statement } from "./databases.ts";

/** Databases that an earlier version kept elsewhere: each moves here when it is first used, or stays there while there is no room. */
export class MovedDatabases implements Databases {
  private readonly places = new Map<string, Promise<Databases>>();

  constructor(
    private readonly databases: Databases,
    private readonly earlier: Databases & { hasAny(): Promise<boolean> },
  ) {}

  async transact(file: DatabaseFile, statements: readonly Statement[]) {
    let place = this.places.get(file.path);
    if (!place) this.places.set(file.path, (place = this.move(file)));
    return (await place).transact(file, statements);
  }

  async close(path: string) {
    return ((await this.places.get(path)) ?? this.databases).close(path);
  }

  async exists(path: string) {
    return (await this.databases.exists(path)) || this.isLeft(path);
  }

  async delete(path: string) {
    await this.places.get(path);
    this.places.delete(path);
    if (await this.isLeft(path)) await this.earlier.delete(path);
    await this.databases.delete(path);
  }

  private async isLeft(path: string) {
    return (await this.earlier.hasAny()) && this.earlier.exists(path);
  }

  private async move(file: DatabaseFile): Promise<Databases> {
    const { databases, earlier } = this;
    if ((await databases.exists(file.path)) || !(await this.isLeft(file.path))) return databases;
    try {
      const tables = tablesOf(file);
      const found = await earlier.transact(
        file,
        tables.map((table) => ({ sql: `SELECT * FROM ${table}` })),
      );
      const rows = found.flatMap((result, index) => result.rows.map((row) => insertion(tables[index]!, row)));
      await databases.transact(file, rows);
    } catch (error) {
      reportError(error);
      // Half of it would pass for the whole at the next start.
      await databases.delete(file.path).catch(reportError);
      return earlier;
    }
    await earlier.delete(file.path).catch(reportError);
    return databases;
  }
}
