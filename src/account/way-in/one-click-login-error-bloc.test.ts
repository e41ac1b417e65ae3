import { expect, test } from "vitest";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { startLogin } from "../login/test-login.ts";
import { OneClickLoginErrorBloc } from "./one-click-login-error-bloc.ts";
import { ServiceProbe } from "./service-probe.ts";

test("a network that comes while the former one still owes an answer is tried, too", async () => {
  const phone = await createTestPhone();
  const { flags } = await startLogin(phone);
  const formerNetwork = Promise.withResolvers<Response>();
  const answers = [formerNetwork.promise, Promise.resolve(new Response())];
  const serviceProbe = new ServiceProbe(() => answers.shift()!);
  const bloc = new OneClickLoginErrorBloc({ title: "登录失败" }, { flags, serviceProbe }, phone.platform.connectivity);
  bloc.open();
  await expect.poll(() => answers).toHaveLength(1);
  phone.setOnline(false);
  phone.setOnline(true);
  formerNetwork.reject(new TypeError("Failed to fetch"));
  await expect.poll(() => bloc.state.result).toBe("network_restored");
  bloc.close();
});
