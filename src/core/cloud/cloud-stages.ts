import type { DeviceService } from "../device/device-service.ts";
import type { LoginFlags } from "../user/login-flags.ts";
import { print } from "../print.ts";
import { printed } from "../printed-form.ts";
import { serviceKey } from "../service-registry.ts";
import { settings } from "../settings.ts";
import type { HttpClientError } from "./http-client.ts";
import { loginEndIn, serviceCode, type LoginEnd } from "./service-answer.ts";

export type CloudCall = {
  readonly request: Request;
  /** In characters or bytes. */
  readonly bodySize: number;
  readonly isStreamed: boolean;
};

/** What happens to every call on its way out and back. A repeated call passes all stages again. */
export type CloudStage = {
  onRequest?(call: CloudCall): void | Promise<void>;
  onAnswer?(response: Response, call: CloudCall): void;
  onFailure?(failure: HttpClientError, call: CloudCall): void | Promise<void>;
};

/** The login as the cloud client sees it. */
export interface CloudLogin {
  getAccessToken(): Promise<string | undefined>;
  /** The service refused this token. */
  handleTokenExpired(token: string, end: LoginEnd): Promise<void>;
}

export const cloudLoginKey = serviceKey<CloudLogin>("CloudLogin");

type Neighbours = {
  flags: LoginFlags;
  deviceService: DeviceService;
  login: CloudLogin;
};

export function createCloudStages(neighbours: Neighbours): readonly CloudStage[] {
  return [requestIdStage, logStage(neighbours), authStage(neighbours)];
}

const requestIdStage: CloudStage = {
  onRequest: ({ request }) => request.headers.set("X-Request-ID", crypto.randomUUID()),
};

/** Bodies stay out of the log: they hold pictures, questions, codes and tokens. Of a refusal it says what the service said. */
function logStage({ flags }: Neighbours): CloudStage {
  return {
    onRequest({ request, bodySize }) {
      print(() => `Request: ${request.method} ${request.url}`);
      print(() => `Headers: ${printed(new Map([...request.headers].filter(([name]) => name !== "authorization")))}`);
      print(() => `Body Size: ${bodySize}`);
    },
    onAnswer: ({ status }, { request }) => print(() => `Response: ${status} ${request.url}`),
    async onFailure({ type, message, response }, { request, isStreamed }) {
      await flags.set("smsLocked", false);
      print(() => `Error: ${type} ${request.url}`);
      print(() => `Error Message: ${message}`);
      if (!response) return;
      print(() => `Error Status: ${response.status}`);
      if (request.url.includes("v1/auth/")) return;
      const text = () => (typeof response.data === "string" ? response.data : JSON.stringify(response.data));
      print(() => `${isStreamed ? "Error Data (ResponseBody)" : "Error Data"}: ${text()}`);
      const code = isStreamed && serviceCode(response.data);
      if (code) print(`LogInterceptor: 已将解析后的 JSON 存储到 response.data，错误码: ${code}`);
    },
  };
}

/** Says to the service who asks, and to the login when the service no longer knows them. */
function authStage({ deviceService, login }: Neighbours): CloudStage {
  return {
    async onRequest({ request: { url, headers } }) {
      if (url.startsWith(settings.apiBaseUrl)) {
        const token = await login.getAccessToken();
        if (token) headers.set("Authorization", token);
        else headers.delete("Authorization");
        await addDeviceHeaders(headers, deviceService);
      }
      try {
        const { version } = await deviceService.getPackageInfo();
        headers.set("User-Agent", `Kestrova/${version} (Android; ${headerText(await deviceService.getOsVersion())})`);
      } catch (error) {
        print(() => `添加客户端头部失败: ${printed(error)}`);
      }
    },
    async onFailure({ response }, { request: { url, headers } }) {
      const token = headers.get("Authorization");
      if (!token || !response || !url.startsWith(settings.apiBaseUrl)) return;
      const end = loginEndIn(response);
      if (end && response.status === 400) print("⚠️ AuthInterceptor: 检测到1009007错误码，处理token失效");
      if (end) await login.handleTokenExpired(token, end);
    },
  };
}

async function addDeviceHeaders(headers: Headers, deviceService: DeviceService) {
  try {
    const { appName, version } = await deviceService.getPackageInfo();
    headers.set("X-Device-ID", await deviceService.getDeviceId());
    headers.set("X-Client-Name", headerText(appName));
    headers.set("X-Client-Version", version);
    headers.set("X-Client-Platform", "Android");
    headers.set("X-Device-Model", headerText(await deviceService.getDeviceModel()));
  } catch (error) {
    print(() => `添加设备头部失败: ${printed(error)}`);
  }
}

/** A header takes no Chinese: a phone that bears a Chinese name must get through, too. */
const headerText = (text: string) => text.replace(/[^\x20-\x7e]/g, "?");
