// The linter's rule for who may import whom: a room imports what stands before it, never what comes after it.
import { basename, dirname, relative, resolve, sep } from "node:path";
import { root } from "../set-up.mjs";

/** What features stand on. Every other folder of `src` but `app` is a feature. */
const foundations = ["platform", "core", "ui", "positioning", "speech", "conversations", "agents"];

/** Rooms within a room, each of which imports those before it. What isn't named is free, and so are tests: they play a whole phone. */
const innerRooms = {
  platform: ["workers", "stores", "sound", "browser", "android", "simulated"],
  vision: [
    "camera",
    "images",
    "lists",
    "scanning",
    "modes",
    "asking",
    "lookout",
    "explore",
    "album",
    "text",
    "documents",
    "reading",
    "cards",
    "traffic-lights",
    "recognition",
  ],
  navigation: [
    "cues",
    "guidance",
    "routes",
    "places",
    // "page-routes" has the routes of pages that stand further down and are opened from above.
    "page-routes",
    "settings",
    "intent",
    "voice-button",
    "alerts",
    "tiles",
    "place",
    "search",
    "favorites",
    "travel",
    "setting-out",
    "preview",
    "journey",
    "route-confirm",
    "floors",
  ],
};

/** Tests, and what only they use: `test-….ts`. */
const isForTests = (file) => /\.test\.tsx?$/.test(file) || basename(file).startsWith("test-");
const isBefore = (order, room, other) => order.indexOf(other) <= order.indexOf(room);

/** Why a file of `src` may not import another one, both told from the top of the repository; nothing where it may. */
function objection(file, imported) {
  const [, room, inner] = file.split(sep);
  const [top, otherRoom, otherInner] = imported.split(sep);
  if (top !== "src") {
    if (["assets", "node_modules"].includes(top)) return undefined;
    return "From outside src the app imports only assets and packages.";
  }
  if (isForTests(imported) && !isForTests(file)) return "What is named test-… is for tests alone.";
  if (room === "app") return undefined;
  if (room === otherRoom) {
    const order = isForTests(file) ? [] : (innerRooms[room] ?? []);
    if (!order.includes(inner) || !order.includes(otherInner) || isBefore(order, inner, otherInner)) return undefined;
    return `Within ${room}, "${inner}" stands before "${otherInner}" and knows nothing of it.`;
  }
  if (otherRoom === "app") return "Nothing imports src/app: let it hand in what is needed.";
  if (foundations.includes(room)) {
    if (foundations.includes(otherRoom) && isBefore(foundations, room, otherRoom)) return undefined;
    return `"${room}" stands before "${otherRoom}" and knows nothing of it: declare what it needs as a small interface.`;
  }
  if (foundations.includes(otherRoom) || otherRoom.includes(".") || imported.endsWith("-route.ts")) return undefined;
  return "Of another feature import its routes (…-route.ts) only.";
}

const order = {
  create(context) {
    const file = relative(root, context.filename);
    const check = ({ source }) => {
      if (!source?.value?.startsWith(".")) return;
      const message = objection(file, relative(root, resolve(dirname(context.filename), source.value)));
      if (message) context.report({ node: source, message });
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

export default { meta: { name: "rooms" }, rules: { order } };
