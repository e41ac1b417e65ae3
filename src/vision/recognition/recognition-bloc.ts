import { pause } from "../../platform/waiting/pause.ts";
import type { PermissionRequestRecord } from "../../ui/permissions/permission-request-record.ts";
import { permissionRequestRoute } from "../../ui/permissions/permission-request-route.ts";
import type { Announcer } from "../../core/announcer.ts";
import { Bloc } from "../../core/bloc.ts";
import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import type { VolumeKeyActionSetting } from "../../core/configuration/shortcut-config.ts";
import type { PageOpener } from "../../core/page-route.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { AppRouteService } from "../../core/routes/app-route-service.ts";
import { appRouteTarget } from "../../core/routes/app-route-target.ts";
import { whileShown } from "../../core/shown.ts";
import type { ShortcutRegistry } from "../../core/shortcuts/shortcut-registry.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { UserSpeech } from "../../core/user/user-speech.ts";
import type { FlashMode, LensDirection } from "../../platform/camera.ts";
import type { Permissions } from "../../platform/phone/permissions.ts";
import { askToWait } from "../../ui/tabs/ask-to-wait.ts";
import type { Tab } from "../../ui/tabs/tab-page.ts";
import type { CameraService } from "../camera/camera-service.ts";
import { lightText } from "./light-text.ts";
import { RecognitionCamera } from "./recognition-camera.ts";
import { log, logFailure } from "./recognition-log.ts";
import {
  entryOf,
  findTypeInfo,
  listEntries,
  printRecognitionType,
  type RecognitionType,
} from "../modes/recognition-type.ts";
import { RecognitionVolumeKeys } from "./recognition-volume-keys.ts";

export type RecognitionState = {
  /** The page that is shown. */
  readonly type: RecognitionType;
  readonly isVisible: boolean;
  /** What the user has chosen; pages without a light ignore it. */
  readonly flashMode: FlashMode;
  readonly isFlashDebouncing: boolean;
  readonly isSwitchingCamera: boolean;
  /** The one that the user has last turned to, also while it is still being opened. */
  readonly lensDirection: LensDirection;
  /** Who must not be left. */
  readonly lockSources: ReadonlySet<string>;
  /** What the entry "explore" leads to. */
  readonly exploreChoice: "explore" | "autoExplore";
};

export type RecognitionEvent =
  | { type: "PageVisibilityChanged"; isVisible: boolean }
  | { type: "SwitchRecognitionType"; target: RecognitionType; fromRoute: boolean }
  | { type: "ToggleFlash" | "SwitchCamera" | "SpeakLightLevel" }
  | { type: "LockSubPageSwitch" | "UnlockSubPageSwitch"; source: string };

export type RecognitionServices = {
  readonly camera: CameraService;
  readonly config: ConfigManager;
  readonly shortcuts: ShortcutRegistry;
  readonly routes: AppRouteService;
  readonly speech: UserSpeech;
  readonly permissionRecord: PermissionRequestRecord;
};

type Surroundings = {
  readonly tab: Tab;
  readonly pages: PageOpener;
  readonly announcer: Announcer;
  readonly permissions: Permissions;
  /** The pages that there are. */
  readonly types: readonly RecognitionType[];
};

const flashDebounce = 500;
const announcementDelay = 300;
const cameraSwitchSource = "recognition_camera_switch";

/** What the pages of the recognition tab share: which one is shown, the camera, its light and lens, the volume keys. */
export class RecognitionBloc extends Bloc<RecognitionEvent, RecognitionState> {
  private readonly camera: RecognitionCamera;
  private readonly volumeKeys: RecognitionVolumeKeys;
  private isAskingForCamera = false;
  /** Goes up with each adjustment of the camera: only the last one counts. */
  private run = 0;
  private announcementTimer: ReturnType<typeof setTimeout> | undefined;
  constructor(
    private readonly services: RecognitionServices,
    private readonly surroundings: Surroundings,
  ) {
    super({
      type: "imageRecognition",
      isVisible: false,
      flashMode: "off",
      isFlashDebouncing: false,
      isSwitchingCamera: false,
      lensDirection: "back",
      lockSources: new Set(),
      exploreChoice: "autoExplore",
    });
    this.camera = new RecognitionCamera(services.camera);
    this.volumeKeys = new RecognitionVolumeKeys(services.shortcuts, services.config, (action) => this.perform(action));
  }

  override open() {
    log("初始化");
    this.keep(this.camera.follow());
    this.keep(
      whileShown(this.surroundings.tab.shown, () => {
        this.add({ type: "PageVisibilityChanged", isVisible: true });
        return () => this.add({ type: "PageVisibilityChanged", isVisible: false });
      }),
    );
    this.keep(
      this.services.config.watchConfigDomain("shortcut", () => {
        if (this.state.isVisible) this.volumeKeys.register();
      }),
    );
  }

  override close() {
    clearTimeout(this.announcementTimer);
    this.volumeKeys.release();
    if (this.state.isVisible) void this.camera.stop();
    super.close();
  }

  protected handle(event: RecognitionEvent) {
    switch (event.type) {
      case "PageVisibilityChanged":
        return event.isVisible ? this.becomeVisible() : this.becomeInvisible();
      case "SwitchRecognitionType":
        return this.switchType(event.target, event.fromRoute);
      case "ToggleFlash":
        return this.toggleFlash();
      case "SwitchCamera":
        return this.switchCamera();
      case "SpeakLightLevel":
        return this.speakLightLevel();
      case "LockSubPageSwitch":
        return this.lock(event.source);
      case "UnlockSubPageSwitch":
        return this.unlock(event.source);
    }
  }

  private change(change: Partial<RecognitionState>) {
    this.emit({ ...this.state, ...change });
  }

  private async becomeVisible() {
    log("页面变为可见");
    this.change({ isVisible: true });
    // Also where there is no camera: whoever goes from mode to mode with them would be held there.
    this.volumeKeys.register();
    await this.adjustCamera();
    if (this.state.isVisible) this.surroundings.tab.ready();
  }

  private async becomeInvisible() {
    log("页面变为不可见，暂停相机");
    clearTimeout(this.announcementTimer);
    this.volumeKeys.release();
    this.change({ isVisible: false });
    await this.adjustCamera();
  }

  /** Brings the camera in line with the page that is shown now. */
  private async adjustCamera() {
    const run = ++this.run;
    const { type, isVisible, flashMode, lensDirection } = this.state;
    const { usesCamera, showFlash, requiredLens = lensDirection } = findTypeInfo(type).camera;
    if (isVisible && !usesCamera) log("当前页面不需要相机，跳过相机恢复");
    if (!isVisible || !usesCamera) return this.camera.stop();
    this.volumeKeys.register();
    if (!(await this.mayUseCamera()) || run !== this.run) return;
    await this.camera.start(showFlash ? flashMode : "off");
    if (run === this.run) await this.turnTo(requiredLens);
  }

  /** Asks the person by itself only once in the life of the app. */
  private async mayUseCamera() {
    const { camera, permissionRecord } = this.services;
    if (camera.isInitialized) return true;
    const status = await this.surroundings.permissions.status("camera").catch(() => "denied");
    log(() => `相机权限状态: ${status}`);
    if (status === "granted") return true;
    if (await permissionRecord.wasPermissionRequested("camera")) {
      log("相机权限未授予，但已弹出过权限页面，不再自动弹出");
    } else {
      log("首次检测到相机权限未授予，弹出权限申请页面");
      void this.askForCamera();
    }
    return false;
  }

  private async askForCamera() {
    if (this.isAskingForCamera || !this.state.isVisible) return;
    this.isAskingForCamera = true;
    print("RecognitionScreen: 需要相机权限，跳转权限申请页面");
    const answered = this.surroundings.pages.open(permissionRequestRoute, { permissions: ["camera"] });
    await this.services.permissionRecord.recordPermissionRequest("camera");
    await answered;
    this.isAskingForCamera = false;
  }

  private async switchType(wanted: RecognitionType, fromRoute: boolean) {
    const { type, lockSources, exploreChoice } = this.state;
    if (wanted === type) return log("点击了当前页面，忽略");
    if (lockSources.size > 0) {
      log(() => `页面切换被锁定，来源: ${printed(lockSources)}`);
      // A route says so itself.
      if (!fromRoute) askToWait(this.surroundings.announcer, lockSources);
      return;
    }
    log(() => `切换模式 ${printRecognitionType(type)} -> ${printRecognitionType(wanted)}`);
    // What was to be said of another page is old news.
    clearTimeout(this.announcementTimer);
    this.services.routes.leaveTarget();
    // At once: whoever swipes through the modes hears the name that stands there now.
    if (isExploring(type) && isExploring(wanted)) {
      log(() => `保存探索模式选择: ${printRecognitionType(wanted)}`);
      this.change({ type: wanted, exploreChoice: wanted });
      // A route says so itself.
      if (!fromRoute)
        this.surroundings.announcer.announce(translateKey(wanted === "autoExplore" ? "A00177" : "A00178"));
    } else if (isExploring(wanted) && !fromRoute) {
      log(() => `恢复探索模式选择: ${printRecognitionType(exploreChoice)}`);
      this.change({ type: exploreChoice });
    } else this.change({ type: wanted });
    await this.adjustCamera();
  }

  private async toggleFlash() {
    if (this.state.isFlashDebouncing) return log("闪光灯防抖中，忽略");
    if (!this.services.camera.isCameraReady) return this.refuseWithoutCamera("切换闪光灯");
    log("切换闪光灯");
    this.change({ isFlashDebouncing: true });
    const target = this.state.flashMode === "off" ? "torch" : "off";
    const setting = this.camera
      .setFlashMode(target, "切换")
      .then((isSet) => isSet && this.change({ flashMode: target }));
    // A lamp may take longer than the pause: what is told then must be true.
    await Promise.all([setting, pause(flashDebounce)]);
    log("闪光灯防抖结束");
    this.change({ isFlashDebouncing: false });
    if (this.state.isVisible && !this.closed) this.surroundings.announcer.announce(flashText(this.state.flashMode));
  }

  private refuseWithoutCamera(what: string) {
    log(`相机不可用，无法${what}`);
    this.surroundings.announcer.announce("相机还没有启动");
  }

  private async switchCamera() {
    const { camera } = this.services;
    const { tab, announcer } = this.surroundings;
    if (this.state.isSwitchingCamera) return log("摄像头正在切换中，忽略");
    if (!camera.isCameraReady) return this.refuseWithoutCamera("切换摄像头");
    log("开始切换摄像头");
    const target = camera.lensDirection === "back" ? "front" : "back";
    this.change({ isSwitchingCamera: true, lensDirection: target });
    tab.lock(cameraSwitchSource);
    try {
      await this.turnTo(target);
    } finally {
      const { lensDirection, appliedFlashMode } = camera;
      this.change({ isSwitchingCamera: false, lensDirection, flashMode: appliedFlashMode });
      tab.unlock(cameraSwitchSource);
      announcer.announce(lensText(camera.lensDirection));
    }
  }

  private async turnTo(lens: LensDirection) {
    const { camera } = this.services;
    if (camera.lensDirection === lens) return;
    try {
      const cameras = await camera.getAvailableCameras();
      const found = cameras.find(({ lensDirection }) => lensDirection === lens) ?? cameras[0];
      if (found) await camera.switchLens(found);
      if (camera.lensDirection === lens) log(() => `摄像头切换成功: ${lens}`);
      else log(() => `摄像头切换失败: ${camera.lensDirection}`);
    } catch (error) {
      logFailure("摄像头切换失败", error);
    }
  }

  private async speakLightLevel() {
    const { camera, speech } = this.services;
    if (!camera.isCameraReady) return this.refuseWithoutCamera("获取光线信息");
    await camera.getExposureInfo();
    const text = lightText(camera);
    log(() => `播放光线信息: ${text}`);
    await speech.speakText(text);
  }

  private lock(source: string) {
    log(() => `锁定子页面切换，来源: ${source}`);
    this.change({ lockSources: new Set(this.state.lockSources).add(source) });
    this.surroundings.tab.lock(source);
  }

  private unlock(source: string) {
    log(() => `解锁子页面切换，来源: ${source}`);
    const lockSources = new Set(this.state.lockSources);
    lockSources.delete(source);
    if (lockSources.size === 0) log("所有锁定已解除，子页面切换可用");
    this.change({ lockSources });
    this.surroundings.tab.unlock(source);
  }

  private perform(action: VolumeKeyActionSetting) {
    const { routes, speech } = this.services;
    switch (action) {
      case "capturePhotoRecognition":
        return routes.validateAndDispatch(appRouteTarget(["recognition", "imageRecognition"], "capture"));
      case "nextRecognitionType":
        return this.cycle(1);
      case "previousRecognitionType":
        return this.cycle(-1);
      case "pauseReading":
        return speech.stopAllSpeech();
      case "none":
    }
  }

  private cycle(step: 1 | -1) {
    const entries = listEntries(this.surroundings.types);
    const { type, lockSources } = this.state;
    const place = entries.findIndex((entry) => entry.type === entryOf(type));
    const target = entries[(Math.max(place, 0) + step + entries.length) % entries.length];
    if (!target) return;
    if (lockSources.size > 0) {
      log(() => `音量键切换识别类型被锁定，来源: ${printed(lockSources)}`);
      return askToWait(this.surroundings.announcer, lockSources);
    }
    this.add({ type: "SwitchRecognitionType", target: target.type, fromRoute: false });
    clearTimeout(this.announcementTimer);
    // Pressed several times in a row, only the last mode is named.
    this.announcementTimer = setTimeout(
      () => void this.services.speech.speakText(translateKey(target.titleKey)),
      announcementDelay,
    );
  }
}

export const isExploring = (type: RecognitionType): type is RecognitionState["exploreChoice"] =>
  type === "explore" || type === "autoExplore";

export const flashText = (mode: FlashMode) => translateKey(mode === "off" ? "A00023" : "A00035");
export const lensText = (lens: LensDirection) => translateKey(lens === "front" ? "A00025" : "A00024");
