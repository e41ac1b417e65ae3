import { ServiceRegistry } from "../../core/service-registry.ts";
import { phoneOptionsFrom } from "../../platform/simulated/phone-options.ts";
import { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { createDeskTools } from "../desk/desk-tools.ts";
import { runApp } from "./run-app.tsx";

declare global {
  interface Window {
    /** The phone on the desk, for tests and the console. */
    phone?: SimulatedPhone;
  }
}

export async function runOnSimulatedPhone(address: URLSearchParams) {
  const phone = await SimulatedPhone.create(phoneOptionsFrom(address));
  window.phone = phone;
  phone.receiveMessages();
  phone.followScreenReader();
  const registry = new ServiceRegistry();
  phone.tools = createDeskTools(registry, phone.platform);
  await runApp(phone.platform, (line) => phone.log.push(line), registry);
}
