import { expect, test } from "vitest";
import { Command } from "../../agents/commands/command.ts";
import { ExploreAgent } from "../explore/explore-agent.ts";
import { LookoutAgent } from "./lookout-agent.ts";

const lookout = new LookoutAgent({} as ConstructorParameters<typeof LookoutAgent>[0]);
const explorer = new ExploreAgent({} as ConstructorParameters<typeof ExploreAgent>[0]);

test.each([
  [lookout, "/Look", ["/Look", "/More", "/Exit"]],
  [lookout, "/More", ["/More"]],
  [lookout, "/Exit", ["/Look"]],
  [explorer, "/StartExplore", ["/StartExplore"]],
  [explorer, "/FinishExplore", ["/StartExplore"]],
])("%s: %s interrupts %j", (agent, incoming, interrupted) => {
  const make = (commandId: string) => new Command({ agentId: agent.id, commandId });
  const all = ["/Look", "/More", "/Exit", "/StartExplore", "/FinishExplore"];
  expect(all.filter((running) => agent.canInterrupt(make(running), make(incoming)))).toEqual(interrupted);
});
