import type { Announcer } from "../../core/announcer.ts";
import { Bloc, type Work } from "../../core/bloc.ts";
import { readServiceAddress, type ServiceAddress } from "../../core/cloud/service-address.ts";
import { defaultNetworkConfig } from "../../core/configuration/fixed-configs.ts";
import type { HttpClient } from "../../core/cloud/http-client.ts";
import { serviceCode } from "../../core/cloud/service-answer.ts";
import { settings } from "../../core/settings.ts";
import type { AuthServiceV2 } from "../login/auth-service-v2.ts";

export type ServiceAddressState = {
  readonly text: string;
  readonly isBusy: boolean;
  /** Stays until something else is typed. */
  readonly error?: string | undefined;
  readonly isChanged?: true;
};

export type ServiceAddressEvent = { type: "typed"; text: string } | { type: "saved" };

export type ServiceAddressServices = {
  readonly address: ServiceAddress;
  readonly http: HttpClient;
  readonly auth: Pick<AuthServiceV2, "isAuthenticated" | "logout">;
  readonly announcer: Announcer;
};

const changed = "服务地址已更改";

/** Moves the app to another service, once that one has answered: without one nobody could log in any more. */
export class ServiceAddressBloc extends Bloc<ServiceAddressEvent, ServiceAddressState> {
  constructor(private readonly services: ServiceAddressServices) {
    super({ text: settings.webBaseUrl, isBusy: false });
  }

  protected handle(event: ServiceAddressEvent, work: Work<ServiceAddressState>) {
    if (this.state.isBusy) return;
    if (event.type === "typed") return this.emit({ text: event.text, isBusy: false });
    return this.save(work);
  }

  private async save(work: Work<ServiceAddressState>) {
    const { address, auth, announcer } = this.services;
    const read = readServiceAddress(this.state.text);
    if ("fault" in read) return this.fail(read.fault);
    if (read.address === settings.webBaseUrl) return this.fail("现在用的就是这个服务地址");
    this.emit({ text: read.address, isBusy: true });
    if (!(await work.wait(this.isService(read.address)))) return this.fail("这个地址没有服务应答，服务地址没有更改");
    // From here on it is done, even when the page goes: it goes with the login.
    const { isAuthenticated } = auth;
    try {
      await address.change(read.address, async () => isAuthenticated && auth.logout(`${changed}，请重新登录`));
    } catch {
      return this.fail("服务地址没有保存成功，请稍后再试");
    }
    // The login page says it by itself.
    if (!isAuthenticated) announcer.announce(changed);
    this.emit({ text: read.address, isBusy: false, isChanged: true });
  }

  /** Any other web site answers, too, but not like this. */
  private async isService(address: string) {
    try {
      const url = `${address}/api/${defaultNetworkConfig.apiCheckHealth}`;
      return serviceCode((await this.services.http.get(url, { client: "shortTime" })).data) === "0";
    } catch {
      return false;
    }
  }

  private fail(error: string) {
    this.emit({ ...this.state, isBusy: false, error });
    this.services.announcer.announce(error);
  }
}
