import { sendTextAndImagesMessage } from "../../conversations/messages/new-messages.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Command } from "../../agents/commands/command.ts";

const longestQuestion = 128;
const followUpScenes = ["default", "auto_explore", "obstacle_avoidance"];
/** The user explores by taking photos: a question holds for all of them. */
const exploring = "manual_explore";

/** What "/Look" is asked to look at. */
export function readLookCommand(command: Command) {
  const { image, scene, isFirstCapture } = command.parameters;
  return {
    question: questionOf(command),
    /** Where the photo lies. It is taken from there. */
    image: typeof image === "string" ? image : undefined,
    scene: typeof scene === "string" ? scene : "default",
    opensExploration: scene === exploring && isFirstCapture !== false,
  };
}

export function questionOf({ parameters: { q } }: Command) {
  return typeof q === "string" ? q.trim().slice(0, longestQuestion) : "";
}

/** What a follow-up question calls its scene; every unknown one is the usual one. */
export function resolveLookoutScene({ parameters }: Command) {
  const scene = parameters["scene"] ?? "";
  if (scene === "") return "default";
  if (typeof scene === "string" && followUpScenes.includes(scene)) return scene;
  print(() => `WARN: LookoutAgent 收到无效场景值: "${printed(scene)}"，降级到 default`);
  return "default";
}

/** The photo in the conversation, with the question unless that was said before. */
export const buildLookMessage = (scene: string, question: string, imagePath: string) =>
  sendTextAndImagesMessage(scene === exploring ? "" : question, [imagePath]);
