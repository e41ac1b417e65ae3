import { ServiceRegistry } from "../core/service-registry.ts";
import { createTestPhone } from "../platform/simulated/test-phone.ts";
import { runApp } from "./start/run-app.tsx";
import "../ui/theme.css";

/** The whole app on a test phone whose user is signed in. Nothing takes it away again: one in a file is enough. */
export async function showTestApp() {
  const phone = await createTestPhone({ user: "ming" });
  phone.speechSpeed = 20;
  const root = document.body.appendChild(document.createElement("div"));
  root.id = "root";
  const registry = new ServiceRegistry();
  await runApp(phone.platform, (line) => void phone.log.push(line), registry);
  return { phone, get: registry.resolve };
}
