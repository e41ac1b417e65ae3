// Finds and brings what the Android package is built with.
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { root, run } from "../set-up.mjs";

/** Shared by all clones on this desk. */
export const tools = `${process.env.XDG_CACHE_HOME ?? `${homedir()}/.cache`}/kestrova/android-tools`;

/** On the desk it takes the place of the phone's own database. */
export const sqlite = "/usr/share/java/sqlite-jdbc.jar";

const isOnPath = (program) => process.env.PATH.split(":").some((folder) => existsSync(`${folder}/${program}`));
const programs = ["javac", "aapt", "zipalign", "apksigner", "dexdump"];

export const missingTools = () => [
  ...programs.filter((name) => !isOnPath(name)),
  ...[tools, sqlite].filter((path) => !existsSync(path)),
];

export function installTools() {
  const missing = missingTools();
  if (missing.length === 0) return;
  if (process.getuid?.() !== 0 || !isOnPath("apt-get")) {
    console.error(
      `The package needs tools that this machine lacks: ${missing.join(", ")}.\n` +
        "As root on Debian 12 this command brings them itself; elsewhere run it in a container of Debian 12.",
    );
    process.exit(1);
  }
  console.log("Installing the Android tools, 220 MB …");
  run("bash", [`${root}/android/set-up.sh`, tools]);
}
