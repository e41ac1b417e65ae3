import { userMessageForException, AppException } from "../../core/app-exception.ts";
import { Bloc } from "../../core/bloc.ts";
import type { AgreementContent, PendingAgreement } from "./agreement.ts";
import type { AgreementsService } from "./agreements-service.ts";

export type AgreementStatus = "initial" | "loading" | "ready" | "signing" | "error";

/** Whether a failure is shown in the screen or on a page of its own. */
export type AgreementErrorKind = "inline" | "screen";

export type AgreementSigningState = {
  readonly status: AgreementStatus;
  readonly agreements: readonly PendingAgreement[];
  readonly index: number;
  /** Of the current agreement, once it is loaded. */
  readonly content?: AgreementContent | undefined;
  readonly errorMessage?: string | undefined;
  readonly errorKind: AgreementErrorKind;
  readonly canRetry: boolean;
  /** How often everything was signed, and how often the user disagreed. */
  readonly completedCount: number;
  readonly disagreeCount: number;
};

export type AgreementSigningEvent = { type: "load" | "retry" | "agree" | "disagree" | "errorPageClosed" };

/** Fetches the pending agreements again. */
type Reload = () => Promise<readonly PendingAgreement[]>;

/** Leads through the agreements one by one: shows each, and signs it when the user agrees. */
export class AgreementSigningBloc extends Bloc<AgreementSigningEvent, AgreementSigningState> {
  constructor(
    agreements: readonly PendingAgreement[],
    private readonly reload: Reload,
    private readonly userId: string,
    private readonly service: AgreementsService,
  ) {
    super({
      status: "initial",
      agreements,
      index: 0,
      errorKind: "screen",
      canRetry: false,
      completedCount: 0,
      disagreeCount: 0,
    });
  }

  override open() {
    if (this.state.status === "initial") this.add({ type: "load" });
  }

  protected async handle({ type }: AgreementSigningEvent) {
    const { status, content, canRetry, disagreeCount } = this.state;
    // Who has refused is about to leave: nothing is signed for them any more.
    if (status === "signing" || disagreeCount > 0) return;
    if (type === "disagree") return this.change({ disagreeCount: disagreeCount + 1 });
    if (status === "loading") return;
    if (type === "load") await this.load();
    else if (type === "retry") await this.loadList();
    else if (type === "agree" && status === "ready") await this.sign();
    else if (type === "errorPageClosed" && content) this.change({ status: "ready", errorMessage: undefined });
    else if (type === "errorPageClosed" && canRetry) await this.load();
  }

  private change(changes: Partial<AgreementSigningState>) {
    this.emit({ ...this.state, ...changes });
  }

  private async load() {
    const { agreements, index, completedCount } = this.state;
    const current = agreements[index];
    if (!current) return this.change({ completedCount: completedCount + 1 });
    this.change({ status: "loading", content: undefined, errorMessage: undefined });
    try {
      const content = await this.service.getAgreementContent(current.agreementId);
      this.change({ status: "ready", content });
    } catch (error) {
      this.fail(error, { errorKind: "inline", canRetry: true });
    }
  }

  /** An agreement that can't be loaded may have been withdrawn or signed elsewhere. */
  private async loadList() {
    this.change({ status: "loading", errorMessage: undefined });
    try {
      const agreements = await this.reload();
      this.change({ agreements, index: 0 });
    } catch (error) {
      return this.fail(error, { errorKind: "screen", canRetry: true });
    }
    await this.load();
  }

  private async sign() {
    const { agreements, index } = this.state;
    this.change({ status: "signing" });
    try {
      await this.service.signAgreement(agreements[index]!.agreementId, this.userId);
    } catch (error) {
      return this.fail(error, { errorKind: "screen", canRetry: false });
    }
    this.change({ index: index + 1 });
    await this.load();
  }

  private fail(error: unknown, kind: Pick<AgreementSigningState, "errorKind" | "canRetry">) {
    const errorMessage = error instanceof AppException ? userMessageForException(error) : undefined;
    this.change({ status: "error", errorMessage, ...kind });
  }
}
