import type { SharedMedia, SharedMediaItem } from "../../platform/shared-media.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

/** Opens a shared picture. */
export interface ShareDelegate {
  onSharedImage(path: string): void;
}

/** Takes what other apps hand over, and keeps it until somebody can use it. */
export class ShareIntentService {
  private isInitialized = false;
  private delegate: ShareDelegate | undefined;
  private pending: SharedMediaItem[] = [];

  constructor(private readonly sharedMedia: SharedMedia) {}

  async initialise() {
    if (this.isInitialized) return;
    print("ShareIntentService: 开始初始化分享服务...");
    this.sharedMedia.onShared((items) => this.handOver(items));
    try {
      const items = await this.sharedMedia.initial();
      if (items.length > 0) {
        print(() => `ShareIntentService: 检测到冷启动分享内容: ${items.length} 个文件`);
        print("ShareIntentService: delegate 未设置，保存为待处理分享");
        this.pending = items;
      }
    } catch (error) {
      print(() => `ShareIntentService: 检查初始分享出错: ${printed(error)}`);
    }
    this.isInitialized = true;
    print("ShareIntentService: 分享服务初始化完成");
  }

  setShareDelegate(delegate: ShareDelegate | undefined) {
    this.delegate = delegate;
    if (!delegate || this.pending.length === 0) return;
    print("ShareIntentService: delegate 已设置，处理 Android 待处理分享");
    this.handOver(this.pending.splice(0));
  }

  private handOver(items: SharedMediaItem[]) {
    const [item] = items;
    if (!this.delegate) this.pending = items;
    else if (item?.type === "image") this.delegate.onSharedImage(item.path);
  }
}
