import type { Files } from "../../platform/stores/files.ts";

type FloorFileKind<Item> = {
  readonly fileName: string;
  /** Reads an entry, or leaves it out; fails when the whole file is to count as unreadable. */
  readonly read: (entry: unknown) => Item | undefined;
  /** Hears why the file couldn't be read. */
  readonly onDamage: (error: unknown) => void;
};

/** A list in a file of the user's. Whoever uses it takes turns. */
export class FloorFile<Item> {
  private known: { readonly folder: string; readonly items: readonly Item[]; readonly isDamaged: boolean } | undefined;

  constructor(
    private readonly files: Files,
    private readonly kind: FloorFileKind<Item>,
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
    if (this.known?.isDamaged) await this.files.copy(path, path.replace(".json", `.damaged-${Date.now()}.json`));
    await this.files.write(path, JSON.stringify(items));
    this.known = { folder, items, isDamaged: false };
  }

  private pathIn = (folder: string) => `${folder}/${this.kind.fileName}`;

  private async readFile(folder: string) {
    const path = this.pathIn(folder);
    if (!this.files.exists(path)) return { items: [], isDamaged: false };
    const text = await this.files.readText(path);
    try {
      const entries = JSON.parse(text) as unknown;
      if (!Array.isArray(entries)) throw new TypeError(`${this.kind.fileName} holds no list`);
      const items = entries.map(this.kind.read).filter((item) => item !== undefined);
      return { items, isDamaged: items.length < entries.length };
    } catch (error) {
      this.kind.onDamage(error);
      return { items: [], isDamaged: true };
    }
  }
}
