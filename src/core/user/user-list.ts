import type { Files } from "../../platform/stores/files.ts";

type ListKind<Item> = {
  /** "favorites.json" */
  readonly fileName: string;
  /** Fails, or gives nothing, when an entry is damaged: it is left out, and the others are good. */
  readonly read: (entry: unknown) => Item | undefined;
  readonly write?: (item: Item) => unknown;
  /** Hears why an entry, or the whole file, couldn't be read. */
  readonly onDamage: (error: unknown) => void;
};

/** A list that lies in a file, for each user in a folder of their own. Whoever uses it takes turns. */
export class UserList<Item> {
  private known: { readonly folder: string; readonly items: readonly Item[]; readonly isDamaged: boolean } | undefined;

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

  /** Of a file that couldn't be read whole, a copy stays under another name. */
  async save(folder: string, items: readonly Item[]) {
    const path = this.pathIn(folder);
    await this.load(folder);
    if (this.known?.isDamaged) {
      await this.files.copy(path, path.replace(".json", `.damaged-${Date.now()}.json`));
      this.known = { ...this.known, isDamaged: false };
    }
    const { write = (item) => item } = this.kind;
    await this.files.write(path, JSON.stringify(items.map(write)));
    this.known = { folder, items, isDamaged: false };
  }

  private pathIn = (folder: string) => `${folder}/${this.kind.fileName}`;

  private async readFile(folder: string) {
    const path = this.pathIn(folder);
    if (!this.files.exists(path)) return { items: [], isDamaged: false };
    const entries = this.listIn(await this.files.readText(path));
    const items = (entries ?? []).map((entry) => this.read(entry)).filter((item) => item !== undefined);
    return { items, isDamaged: items.length !== entries?.length };
  }

  private listIn(text: string) {
    try {
      const value: unknown = JSON.parse(text);
      if (Array.isArray(value)) return value as unknown[];
      throw new TypeError(`${this.kind.fileName} holds no list`);
    } catch (error) {
      this.kind.onDamage(error);
      return undefined;
    }
  }

  private read(entry: unknown) {
    try {
      return this.kind.read(entry);
    } catch (error) {
      this.kind.onDamage(error);
      return undefined;
    }
  }
}
