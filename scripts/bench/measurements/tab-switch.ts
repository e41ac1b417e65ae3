import { median, type Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

const tabSwitch: Measurement = async ({ openApp }) => {
  const page = await openApp();
  const worked = await watchThread(page, "ScriptDuration");
  const costs: number[] = [];
  for (const tab of ["导航", "对话", "设置", "识别", "导航", "对话", "设置", "识别"]) {
    await page.waitForTimeout(350); // a second tap on the bar comes too soon before
    await worked();
    await page.getByRole("button", { name: new RegExp(`^${tab}，4之`) }).click();
    await page.getByRole("heading", { level: 1, name: tab }).waitFor();
    costs.push(await worked());
  }
  return [["script for a switch of the tab, all four pages alive", median(costs.slice(4)), "ms"]];
};
export default tabSwitch;
