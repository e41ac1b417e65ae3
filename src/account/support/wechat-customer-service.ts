import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { settings } from "../../core/settings.ts";
import { PlatformError, type Channels } from "../../platform/channels.ts";

const channel = "com.kestrova.app/wechat_customer_service";

/** Some phones answer with a number. */
const isYes = (reply: unknown) => reply === true || reply === 1;

/** The maker's customer service, in the WeChat that is installed beside the app. Nothing here fails. */
export class WeChatCustomerService {
  constructor(private readonly channels: Pick<Channels, "invoke">) {}

  async isWeChatInstalled() {
    try {
      return isYes(await this.channels.invoke(channel, "isWeChatInstalled"));
    } catch {
      return false;
    }
  }

  async openCustomerService() {
    const { wechatAppId: appId, wecomCorporationId: corpId, customerServiceUrl: url } = settings;
    try {
      const reply = await this.channels.invoke(channel, "openCustomerService", { appId, corpId, url });
      print(() => `WeChatCustomerService: native 返回 raw=${printed(reply)}, success=${isYes(reply)}`);
      return isYes(reply);
    } catch (error) {
      print(() =>
        error instanceof PlatformError
          ? `WeChatCustomerService: PlatformException ${error.code} ${error.message}`
          : `WeChatCustomerService: catch ${printed(error)}`,
      );
      return false;
    }
  }
}
