import type { Preferences, PreferenceValue } from "../../stores/preferences.ts";

export class LocalStoragePreferences implements Preferences {
  constructor(
    private readonly storage: Storage,
    private readonly name: string,
  ) {}

  private key(key: string) {
    return `${this.name}:${key}`;
  }

  get(key: string): PreferenceValue | undefined {
    const text = this.storage.getItem(this.key(key));
    return text === null ? undefined : (JSON.parse(text) as PreferenceValue);
  }

  async set(key: string, value: PreferenceValue) {
    this.storage.setItem(this.key(key), JSON.stringify(value));
  }

  async remove(key: string) {
    this.storage.removeItem(this.key(key));
  }
}
