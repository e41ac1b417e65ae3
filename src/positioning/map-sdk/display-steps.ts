import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { isNamed } from "./road-name.ts";
import type { RouteStep } from "./route-step.ts";
import { turnNames } from "./turn-names.ts";

const turns = /左转|右转|向左|向右|掉头/;
const facilities = /阶梯|扶梯|电梯|天桥|地下通道|人行横道|过马路|过桥|广场|斜坡|公园|通道|建筑/;

const into = ({ road }: RouteStep) => (isNamed(road) ? `进入${road}` : "");

/** A slight turn is walked on from, not stopped at. */
const turnText = (action: string, next: RouteStep) =>
  (action === turnNames.slightLeft || action === turnNames.slightRight ? `${action}直行` : action) + into(next);

/** The rule that made a step's text, and the text. */
function textOf(step: RouteStep, next: RouteStep | undefined): [rule: string, text: string] {
  const { action = "", orientation, road, distance } = step;
  const walk = `向${orientation || "前"}${isNamed(road) ? `沿${road}` : ""}直行${distance}米`;
  if (action === "到达" || action === "到达目的地") return ["最后一步", `${walk}后，到达目的地`];
  if (!next) return ["最后一步", walk];
  if (facilities.test(action)) return ["特殊动作", `${walk}后，${action}，向${next.orientation || "前"}直行`];
  if (turns.test(action)) return ["转向动作", `${walk}后，${turnText(action, next)}`];
  const following = next.action ?? "";
  if (turns.test(following)) return ["空action+下一步转向", `${walk}后，${turnText(following, next)}`];
  if (facilities.test(following)) return ["空action+下一步特殊", `${walk}后，${following}`];
  return ["空action+下一步也空", `${walk}后`];
}

/** The same steps with words that say where to walk, how far, and what to do at the end. */
export function displaySteps(steps: readonly RouteStep[]): RouteStep[] {
  print(() => `=== _expandNativeStepsForDisplay v4.0: 原始步骤数量=${steps.length} ===`);
  if (steps[0]) print(() => startLine(steps[0]!));
  steps.forEach(({ distance, action, orientation, road, instruction }, i) => {
    const words = `action=${printed(action)}, orientation=${orientation}, road=${printed(road)}, ${instruction}`;
    print(() => `  [${i}] ${distance}米, ${words}`);
  });
  print("=== 开始处理 (v4.0: action=完成后动作) ===");
  const shown = steps.map((step, i) => {
    const [rule, displayInstruction] = textOf(step, steps[i + 1]);
    const { action = "", orientation, road } = step;
    print(() => `  处理步骤[${i}]: action=${action}, orientation=${orientation || "前"}, road=${printed(road)}`);
    print(() => `    -> ${rule} => ${displayInstruction}`);
    return { ...step, displayInstruction };
  });
  print(() => `=== 处理完成，生成 ${shown.length} 个步骤 ===`);
  return shown;
}

function startLine({ polyline: [first] }: RouteStep) {
  if (!first) return "  起步位置坐标: step[0].polyline 为空";
  return `  起步位置坐标 (step[0].polyline.first) = (${first.latitude.toFixed(7)}, ${first.longitude.toFixed(7)})`;
}
