import type { SecureStore } from "../../stores/secure-store.ts";

type Sealed = { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer };

/** Texts under AES-GCM, with a key that the browser keeps and never gives out. */
export class EncryptedStore implements SecureStore {
  private opening?: Promise<{ database: IDBDatabase; key: CryptoKey }>;

  constructor(private readonly name: string) {}

  async read(key: string) {
    const { database, key: secret } = await this.open();
    const sealed = (await finished(database.transaction("values").objectStore("values").get(key))) as
      Sealed | undefined;
    if (!sealed) return undefined;
    return new TextDecoder().decode(
      await crypto.subtle.decrypt({ name: "AES-GCM", iv: sealed.iv }, secret, sealed.data),
    );
  }

  async write(key: string, value: string) {
    const { database, key: secret } = await this.open();
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const data = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, secret, new TextEncoder().encode(value));
    await this.change(database, (values) => values.put({ iv, data } satisfies Sealed, key));
  }

  async delete(key: string) {
    const { database } = await this.open();
    await this.change(database, (values) => values.delete(key));
  }

  private async change(database: IDBDatabase, act: (values: IDBObjectStore) => void) {
    const transaction = database.transaction("values", "readwrite");
    act(transaction.objectStore("values"));
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = transaction.onerror = () =>
        reject(transaction.error ?? new Error("The secure store gave up"));
    });
  }

  private open() {
    this.opening ??= this.openDatabase().catch((error: unknown) => {
      delete this.opening;
      throw error;
    });
    return this.opening;
  }

  private async openDatabase() {
    const request = indexedDB.open(this.name, 1);
    request.onupgradeneeded = () => {
      request.result.createObjectStore("keys");
      request.result.createObjectStore("values");
    };
    const database = await finished(request);
    const made = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
    // Two tabs may open the store at once: whoever comes second takes the key that is there.
    const keys = database.transaction("keys", "readwrite").objectStore("keys");
    const stored = (await finished(keys.get("master"))) as CryptoKey | undefined;
    if (!stored) await finished(keys.put(made, "master"));
    return { database, key: stored ?? made };
  }
}

function finished<T>(request: IDBRequest<T>) {
  return new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error("The secure store gave no answer"));
  });
}
