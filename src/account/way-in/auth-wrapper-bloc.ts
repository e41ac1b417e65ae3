import { Bloc } from "../../core/bloc.ts";
import type { LoginFlags } from "../../core/user/login-flags.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { PageStack } from "../../ui/pages/page-stack.ts";
import type { PendingAgreement } from "../agreements/agreement.ts";
import type { AgreementsService } from "../agreements/agreements-service.ts";
import type { AuthServiceV2 } from "../login/auth-service-v2.ts";
import { unauthenticatedState, type AuthState, type AuthStatus } from "../login/auth-state.ts";

/** Which one page fills the screen. */
export type AuthWrapperState =
  | { readonly page: "loading" }
  | { readonly page: "initialisationFailed"; readonly error: string }
  /** With a notice no login starts by itself: the user reads it and chooses one. */
  | { readonly page: "login"; readonly notice?: string }
  | { readonly page: "agreements"; readonly agreements: readonly PendingAgreement[]; readonly userId: string }
  | { readonly page: "app" };

export type AuthWrapperEvent = { type: "retry" | "skip" | "allSigned" | "logout" };

export type AuthWrapperServices = {
  readonly authService: AuthServiceV2;
  readonly agreementsService: AgreementsService;
  readonly flags: LoginFlags;
};

/** Follows the login, and lets those into the app who are logged in and have signed every agreement. */
export class AuthWrapperBloc extends Bloc<AuthWrapperEvent, AuthWrapperState> {
  private isInitializing = true;
  private smsLockAtStart = false;
  /** The last status that was not on the way to another one. */
  private lastStatus?: Exclude<AuthStatus, "loading">;
  private agreementsDone = false;
  private pendingAgreements?: readonly PendingAgreement[] | undefined;
  private agreementsLoadError?: string | undefined;
  /** Whose agreements are being fetched. */
  private loadingFor?: string | undefined;

  constructor(
    private readonly services: AuthWrapperServices,
    private readonly pages: PageStack,
  ) {
    super({ page: "loading" });
  }

  override open() {
    this.keep(
      this.services.authService.onAuthState((state) => {
        if (!this.isInitializing) this.follow(state);
      }),
    );
    this.initialize().catch(reportError);
  }

  private get authState() {
    return this.services.authService.currentState ?? unauthenticatedState();
  }

  protected async handle({ type }: AuthWrapperEvent) {
    if (type === "retry") return this.initialize();
    if (type === "logout") return this.performLogout();
    if (type === "allSigned") this.agreementsDone = true;
    this.follow(this.authState);
  }

  private async initialize() {
    this.isInitializing = true;
    this.emit({ page: "loading" });
    const { authService, flags } = this.services;
    this.smsLockAtStart = await flags.isSet("smsLocked");
    try {
      print("🔄 AuthWrapperV2: 开始初始化认证系统...");
      await authService.initialize();
      const userId = this.authState.userProfile?.userId;
      if (userId) await this.loadAgreements(userId);
      else print("📋 AuthWrapperV2: 无用户ID，跳过协议弹窗");
    } catch (error) {
      print(() => `❌ AuthWrapperV2: 认证系统初始化失败: ${printed(error)}`);
      this.isInitializing = false;
      return this.emit({
        page: "initialisationFailed",
        error: error instanceof Error ? error.message : printed(error),
      });
    }
    this.isInitializing = false;
    this.follow(this.authState);
  }

  private follow(state: AuthState) {
    const { status, uiType } = state;
    print(`📱 AuthWrapperV2: 状态变化 -> ${status}, UI类型: ${uiType}`);
    const isChange = status !== "loading" && this.lastStatus !== undefined && status !== this.lastStatus;
    if (status !== "loading") this.lastStatus = status;

    if (status === "authenticated") {
      print("✅ AuthWrapperV2: 用户已认证，检查是否需要展示协议");
      this.showAppOrAgreements(state.userProfile?.userId);
    } else if (status === "unauthenticated") {
      if (this.pendingAgreements || this.agreementsDone) print("🔄 AuthWrapperV2: 检测到退出登录，重置协议状态");
      this.forgetAgreements();
      this.showLogin(state);
    } else if (this.lastStatus === "authenticated") {
      // Whoever is about to leave has the app before them until they have left: they may have to stay.
      if (!state.userProfile) {
        this.emit({ page: "loading" });
        this.closePagesBetween();
      }
    } else if (this.smsLockAtStart) this.showLogin(state);
    // The login page stays while a login that it started is under way.
    else if (this.state.page !== "login") this.emit({ page: "loading" });
    // What lay over the app, or over the login, belongs to the past.
    if (isChange) this.clearExtraRoutes(status);
  }

  private showLogin({ uiType, errorMessage, farewell }: AuthState) {
    print(`🔐 AuthWrapperV2: 用户未认证，UI类型: ${uiType}`);
    if (this.state.page === "login") {
      print(() => `🔄 AuthWrapperV2: 保持现有验证UI，错误信息: ${printed(errorMessage)}`);
    } else {
      print("🆕 AuthWrapperV2: 创建新的登录界面");
      this.emit({ page: "login", ...(farewell !== undefined && { notice: farewell }) });
    }
  }

  private showAppOrAgreements(userId: string | undefined) {
    if (this.agreementsDone) return this.showApp();
    if (!userId) {
      print("AuthWrapperV2: 无用户ID，跳过协议流程，进入主应用");
      return this.showApp();
    }
    if (this.agreementsLoadError !== undefined) {
      print(`AuthWrapperV2: 协议列表加载失败，跳过协议进入主应用: ${this.agreementsLoadError}`);
      return this.showApp();
    }
    if (!this.pendingAgreements) {
      this.emit({ page: "loading" });
      if (this.loadingFor === userId) return;
      void this.loadAgreements(userId).then(() => this.follow(this.authState));
      return;
    }
    if (this.pendingAgreements.length === 0) {
      print("AuthWrapperV2: 待签协议为空，进入主应用");
      return this.showApp();
    }
    if (this.state.page !== "agreements") this.emit({ page: "agreements", agreements: this.pendingAgreements, userId });
  }

  private showApp() {
    this.agreementsDone = true;
    if (this.state.page !== "app") this.emit({ page: "app" });
  }

  /** Never fails: a list that can't be had blocks nobody. */
  private async loadAgreements(userId: string) {
    this.loadingFor = userId;
    try {
      const agreements = await this.services.agreementsService.getPendingAgreements(userId);
      if (this.loadingFor === userId) this.pendingAgreements = agreements;
    } catch (error) {
      print(() => `❌ AuthWrapperV2: 获取待签协议失败，跳过弹窗: ${printed(error)}`);
      if (this.loadingFor === userId) this.agreementsLoadError = printed(error);
    }
    if (this.loadingFor === userId) this.loadingFor = undefined;
  }

  private forgetAgreements() {
    this.agreementsDone = false;
    this.pendingAgreements = undefined;
    this.agreementsLoadError = undefined;
    this.loadingFor = undefined;
  }

  private async performLogout() {
    print("🔄 AuthWrapperV2: 开始执行退出登录操作");
    try {
      await this.services.authService.logout("您没有同意协议，已退出登录");
      print("✅ AuthWrapperV2: 退出登录操作完成");
    } catch (error) {
      print(() => `❌ AuthWrapperV2: 退出登录操作失败: ${printed(error)}`);
    }
  }

  /** Only the page stays on which the user waits for the end of their login. */
  private closePagesBetween() {
    const { top, entries } = this.pages;
    for (const entry of entries.slice(1)) if (entry !== top) this.pages.close(entry.id);
  }

  private clearExtraRoutes(status: AuthStatus) {
    if (this.pages.top === this.pages.entries[0]) return;
    if (status === "authenticated") print("AuthWrapperV2: 重新认证成功，清除导航栈附加路由");
    this.pages.popToFirst();
  }
}
