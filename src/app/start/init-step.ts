import { makeInitException } from "../../core/app-exception.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

/** What a failing step is called on the error page. */
export const initStepLabels: Readonly<Record<string, string>> = {
  "2004101": "依赖注入",
  "2004102": "配置中心",
  "2004103": "多语言",
  "2004104": "隐私同意服务",
  "2004105": "事件总线",
  "2004106": "系统事件管理器",
  "2004107": "TTS 引擎",
  "2004108": "认证服务",
  "2004109": "对话管理器",
  "2004110": "UserAgent",
  "2004111": "Agent 注册",
  "2004112": "分享服务",
  "2004113": "路由服务",
  "2004114": "读取隐私同意状态",
  "2004115": "监控服务",
  "2004199": "未知阶段",
};

export async function runInitStep<T>(description: string, code: string, action: () => T | Promise<T>): Promise<T> {
  print(description);
  try {
    return await action();
  } catch (error) {
    print(() => `❌ Init [${code}] 失败：${printed(error)}`);
    throw makeInitException(error, code, initStepLabels[code] ?? description);
  }
}
