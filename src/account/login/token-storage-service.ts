import { LoginFlags } from "../../core/user/login-flags.ts";
import { jsonMap, type JsonMap } from "../../core/configuration/safe-json-parser.ts";
import type { PreferenceStore } from "../../core/storage/preference-store.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { settings } from "../../core/settings.ts";
import type { SecureStore } from "../../platform/stores/secure-store.ts";
import { isOutOfRoom } from "../../platform/stores/storage-troubles.ts";

const sessionKeys = ["access_token", "user_info", "session_id", "device_id"] as const;
type SessionKey = (typeof sessionKeys)[number];

const installedFlag = "app_initialized_flag";
/** Which service gave the login. */
const serviceKey = "login_service";

/** Keeps the login of the current user in the secure store. */
export class TokenStorageService {
  private preparing?: Promise<void>;
  /** What was read or written last: each request asks for the token, and decrypting it takes time. */
  private readonly known = new Map<SessionKey, string | undefined>();
  private changes = 0;
  /** What a full phone had no room for: who logs in is logged in until the app ends. */
  private readonly held = new Map<SessionKey, string>();

  constructor(
    private readonly secureStore: SecureStore,
    private readonly preferences: PreferenceStore,
  ) {}

  /** Must be through before anybody reads. */
  initialize() {
    this.preparing ??= this.prepare();
    return this.preparing;
  }

  private async prepare() {
    try {
      await this.detectReinstall();
      await this.migrateFromPreferences();
    } catch (error) {
      print(() => `⚠️ TokenStorageService: 初始化失败: ${printed(error)}`);
    }
  }

  /** The secure store can outlive the app's removal, the preferences cannot: a login of an earlier life is not taken over. */
  private async detectReinstall() {
    try {
      // Either may be unreadable alone, and nobody logs in without the other.
      if ((await this.preferences.has(installedFlag)) || (await this.preferences.has("privacy_consent_agreed"))) return;
      await this.deleteSession();
      await this.preferences.set(installedFlag, true);
    } catch (error) {
      print(() => `❌ TokenStorageService: 卸载重装检测失败: ${printed(error)}`);
      await this.preferences.set(installedFlag, true).catch(() => {});
    }
  }

  /** Earlier versions kept the login in the clear. */
  private async migrateFromPreferences() {
    try {
      const present = await Promise.all(sessionKeys.map((key) => this.preferences.has(key)));
      if (!present.includes(true)) return;
      const hasSession = (await this.secureStore.read("access_token")) ?? (await this.secureStore.read("user_info"));
      if (hasSession === undefined) await this.copyPreferencesToSecureStore();
      await this.removeLegacyPreferences();
    } catch (error) {
      print(() => `❌ TokenStorageService: 数据迁移失败: ${printed(error)}`);
      await this.removeLegacyPreferences();
      await this.deleteSession().catch((failure: unknown) => print(() => printed(failure)));
      throw error;
    }
  }

  private async copyPreferencesToSecureStore() {
    for (const key of sessionKeys) {
      const value = await this.preferences.getText(key);
      if (value !== undefined) await this.secureStore.write(key, value);
    }
    this.forget();
  }

  private async removeLegacyPreferences() {
    try {
      for (const key of [...sessionKeys, "current_provider"]) await this.preferences.remove(key);
    } catch (error) {
      print(() => `⚠️ TokenStorageService: 清理 SharedPreferences 失败: ${printed(error)}`);
    }
  }

  private async deleteSession() {
    this.forget();
    this.held.clear();
    for (const key of sessionKeys) await this.secureStore.delete(key);
    this.forget();
  }

  private forget() {
    this.changes++;
    this.known.clear();
  }

  /** As it goes into requests, "Bearer " included. Only the service that gave it ever gets it: the app may ask another one by now. */
  async getAccessToken() {
    if (this.held.has("access_token")) return this.held.get("access_token");
    const service = await this.preferences.getText(serviceKey).catch(() => undefined);
    if (service !== undefined && service !== settings.apiBaseUrl) return undefined;
    return this.read("access_token", "读取访问令牌");
  }

  getStoredDeviceId() {
    return this.read("device_id", "读取设备ID");
  }

  getSessionId() {
    return this.read("session_id", "读取会话ID");
  }

  async getUserInfo(): Promise<JsonMap | undefined> {
    const text = await this.read("user_info", "读取用户信息");
    if (text === undefined) return undefined;
    try {
      const userInfo = jsonMap(JSON.parse(text));
      if (userInfo) return userInfo;
    } catch {
      // The parser's message would quote what is stored.
    }
    print("❌ TokenStorageService: 读取用户信息失败: 内容无法解析");
    return undefined;
  }

  async isLoggedIn() {
    return (await this.getAccessToken()) !== undefined && (await this.getUserInfo()) !== undefined;
  }

  private async read(key: SessionKey, what: string) {
    if (this.held.has(key)) return this.held.get(key);
    if (this.known.has(key)) return this.known.get(key);
    const { changes } = this;
    try {
      const value = await this.secureStore.read(key);
      if (changes === this.changes) this.known.set(key, value);
      return value;
    } catch (error) {
      print(() => `❌ TokenStorageService: ${what}失败: ${printed(error)}`);
      return undefined;
    }
  }

  async saveAccessToken(token: string) {
    await this.save("access_token", token, () => this.preferences.set(serviceKey, settings.apiBaseUrl));
  }

  saveUserInfo(userInfo: object) {
    return this.save("user_info", JSON.stringify(userInfo));
  }

  saveDeviceId(id: string) {
    return this.save("device_id", id);
  }

  saveSessionId(id: string) {
    return this.save("session_id", id);
  }

  private async save(key: SessionKey, value: string, before?: () => Promise<void>) {
    try {
      await before?.();
      await this.secureStore.write(key, value);
      this.held.delete(key);
    } catch (error) {
      print(() => `❌ TokenStorageService: 保存 ${key} 失败: ${printed(error)}`);
      if (!isOutOfRoom(error)) throw error;
      this.held.set(key, value);
    }
    this.forget();
  }

  async clearStoredSession() {
    try {
      await this.deleteSession();
      await this.removeLegacyPreferences();
    } catch (error) {
      print(() => `❌ TokenStorageService: 清除所有数据失败: ${printed(error)}`);
      throw error;
    }
  }

  /** The next failed login shows the first error page's fixed texts again. */
  resetErrorScreenFlag() {
    return new LoginFlags(this.preferences).set("errorPageSeen", false);
  }
}
