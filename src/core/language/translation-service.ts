import type { Assets } from "../../platform/phone/assets.ts";
import { jsonMap } from "../configuration/safe-json-parser.ts";
import { print } from "../print.ts";
import { setTranslations, type TranslationTable } from "./translations.ts";

const supportedLanguages: Readonly<Record<string, string>> = { zh: "中文" };

/** Loads the table of texts for the device's language. */
export class TranslationService {
  language = "";

  constructor(
    private readonly assets: Assets,
    private readonly readLanguage: () => string,
    /** Milliseconds until texts that can't be had are asked for again. */
    private readonly retryDelay = 3000,
  ) {}

  async reload() {
    this.language = this.deviceLanguageCode();
    await this.loadLanguage(this.supportedLanguageOrDefault());
  }

  deviceLanguageCode() {
    try {
      return new Intl.Locale(this.readLanguage()).language;
    } catch {
      return "zh";
    }
  }

  supportedLanguageOrDefault() {
    return Object.hasOwn(supportedLanguages, this.language) ? this.language : "zh";
  }

  async loadLanguage(code: string) {
    const table = (await this.read(code)) ?? (await this.read("zh"));
    if (!table) {
      print("警告：无法加载任何语言文件，使用空翻译映射");
      setTimeout(() => void this.loadLanguage(code), this.retryDelay);
    }
    setTranslations(table ?? {});
  }

  private async read(code: string): Promise<TranslationTable | undefined> {
    try {
      return jsonMap(JSON.parse(await this.assets.text(`assets/translations/${code}.json`)));
    } catch {
      return undefined;
    }
  }
}
