import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";

type ListKind<Item> = {
  /** "favorites.json" */
  readonly fileName: string;
  /** What the log calls it. */
  readonly name: string;
  /** Fails when an entry is damaged. */
  readonly read: (entry: unknown) => Item;
  readonly write: (item: Item) => unknown;
};

/** A list that lies in a file, for each user in a folder of their own. Whoever uses it takes turns. */
export class UserList<Item> {
  private known: { folder: string; items: readonly Item[]; isDamaged: boolean } | undefined;

  constructor(
    private readonly files: Files,
    private readonly kind: ListKind<Item>,
  ) {}

  forget() {
    this.known = undefined;
  }

  /** Fails when the store does: such a list isn't empty, only out of reach. */
  async load(folder: string): Promise<readonly Item[]> {
    if (this.known?.folder !== folder) this.known = { folder, ...(await this.readFile(folder)) };
    return this.known.items;
  }

  async save(folder: string, items: readonly Item[]) {
    const path = this.pathIn(folder);
    if (this.known?.folder === folder && this.known.isDamaged) {
      await this.files.copy(path, path.replace(".json", `.damaged-${Date.now()}.json`));
      this.known = { ...this.known, isDamaged: false };
    }
    await this.files.write(path, JSON.stringify(items.map(this.kind.write)));
    this.known = { folder, items, isDamaged: false };
    print(`NavigationDataService: 保存${this.kind.name} ${items.length} 条`);
  }

  private pathIn = (folder: string) => `${folder}/${this.kind.fileName}`;

  private async readFile(folder: string) {
    const path = this.pathIn(folder);
    if (!this.files.exists(path)) return { items: [], isDamaged: false };
    const entries = listIn(await this.files.readText(path));
    const items: Item[] = [];
    for (const entry of entries ?? []) {
      try {
        items.push(this.kind.read(entry));
      } catch (error) {
        print(() => `NavigationDataService: ${this.kind.name}有一条无法读取 - ${printed(error)}`);
      }
    }
    return { items, isDamaged: items.length !== entries?.length };
  }
}

function listIn(text: string) {
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) ? (value as unknown[]) : undefined;
  } catch {
    return undefined;
  }
}
