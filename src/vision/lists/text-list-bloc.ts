import type { ImageSaverService } from "../../conversations/photos/image-saver-service.ts";
import type { Announcer } from "../../core/announcer.ts";
import { Bloc } from "../../core/bloc.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { whileShown, type Shown } from "../../core/shown.ts";
import type { Platform } from "../../platform/platform.ts";
import type { DeviceSpeechSynthesizer } from "../../speech/output/device-speech-synthesizer.ts";
import { printUtterance, speechUtterance } from "../../speech/output/speech-utterance.ts";
import { showSnackBar } from "../../ui/pieces/snack-bar.ts";
import type { TextListKind } from "./text-list-kind.ts";
import type { TextListArgs } from "./text-list-route.ts";

export type TextListState = {
  readonly entries: readonly string[];
  readonly isPlaying: boolean;
  readonly hideSymbols: boolean;
};

export type TextListEvent =
  | { type: "ReadingToggled" | "CopyRequested" | "SaveRequested" | "PageCovered" }
  | { type: "HideSymbolsChanged"; hideSymbols: boolean };

export type TextListServices = {
  readonly synthesizers: { createSynthesizer(): DeviceSpeechSynthesizer };
  readonly album: Pick<ImageSaverService, "saveImageFile">;
};

type Surroundings = {
  readonly shown: Shown;
  readonly announcer: Announcer;
  readonly platform: Pick<Platform, "files" | "links">;
};

export const emptyText = "暂无内容";

/** A list of texts that can be read aloud in one go, copied, and its photo saved. */
export class TextListBloc extends Bloc<TextListEvent, TextListState> {
  /** The page's own, which falls silent with it. */
  private voice: DeviceSpeechSynthesizer | undefined;
  /** The reading that is heard now. */
  private reading: object | undefined;

  constructor(
    private readonly kind: TextListKind,
    private readonly args: TextListArgs,
    private readonly services: TextListServices,
    private readonly surroundings: Surroundings,
  ) {
    super({ entries: kind.entriesOf(args.lines, false), isPlaying: false, hideSymbols: false });
  }

  override open() {
    const voice = (this.voice = this.services.synthesizers.createSynthesizer());
    this.keep(() => {
      voice.disposeSynthesizer().then(
        () => this.log(() => "TTS资源释放完成"),
        (error: unknown) => this.log(() => `TTS资源释放失败: ${printed(error)}`),
      );
    });
    this.keep(whileShown(this.surroundings.shown, () => () => this.add({ type: "PageCovered" })));
  }

  protected handle(event: TextListEvent) {
    switch (event.type) {
      case "ReadingToggled":
        return this.toggleReading();
      case "CopyRequested":
        return this.copy();
      case "SaveRequested":
        return this.save();
      case "PageCovered":
        this.log(() => "页面被覆盖，停止TTS");
        return this.stopReading();
      case "HideSymbolsChanged": {
        const { hideSymbols } = event;
        if (this.state.isPlaying) this.stopReading();
        return this.change({ hideSymbols, entries: this.kind.entriesOf(this.args.lines, hideSymbols) });
      }
    }
  }

  private change(change: Partial<TextListState>) {
    this.emit({ ...this.state, ...change });
  }

  private log(line: () => string) {
    print(() => `${this.kind.name}: ${line()}`);
  }

  private tell(text: string, duration?: number) {
    showSnackBar(this.surroundings.announcer, text, duration === undefined ? {} : { duration });
  }

  private get text() {
    return this.state.entries.join(this.kind.separator);
  }

  private stopReading() {
    this.reading = undefined;
    void this.voice?.stopAndClearQueue();
    this.change({ isPlaying: false });
  }

  private toggleReading() {
    const { text } = this;
    if (text === "") {
      this.log(() => "内容为空，跳过TTS播放");
      return this.tell(emptyText);
    }
    this.log(() => `开始TTS播放，内容长度: ${text.length}`);
    if (this.state.isPlaying) return this.stopReading();
    const reading = (this.reading = {});
    const utterance = speechUtterance(text);
    this.log(() => `创建SpeechUtterance: ${printUtterance(utterance)}`);
    this.change({ isPlaying: true });
    this.voice?.enqueuePlayItem(utterance, (interrupted, outcome) => {
      this.log(() => `TTS播放完成: ${interrupted}`);
      if (this.reading !== reading) return;
      this.reading = undefined;
      this.change({ isPlaying: false });
      // Nobody has asked for this silence.
      if (outcome === "neverBegun") this.tell("朗读出错，请重试");
    });
  }

  private async copy() {
    // What the clipboard holds is worth more.
    if (this.text === "") return this.tell(emptyText);
    try {
      await this.surroundings.platform.links.copyText(this.text);
      this.tell("已复制全部内容到剪贴板");
    } catch (error) {
      this.log(() => `复制失败: ${printed(error)}`);
      this.tell("复制失败，请重试");
    }
  }

  private async save() {
    const { imagePath } = this.args;
    if (imagePath === undefined) return;
    this.tell("正在保存图片到相册...");
    if (!this.surroundings.platform.files.exists(imagePath)) return this.tell("原图片文件不存在");
    if (await this.services.album.saveImageFile(imagePath)) this.tell("图片已成功保存到相册", 3000);
    else this.tell("图片保存失败");
  }
}
