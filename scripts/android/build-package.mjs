// Builds the app inside its Android host: one signed and checked package.
import { randomBytes } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { root, run } from "../set-up.mjs";
import { tools } from "./tools.mjs";

export const out = `${root.replace(/\/$/, "")}/.cache/android`;
export const apk = `${out}/kestrova.apk`;

/** The local cloud service, at the other end of the cable. */
const desk = "http://localhost:4173";

/** Without a key of its own this desk makes one, once: a phone takes an update only with the same key. */
function signingKey() {
  const { KEY, KEY_PASS } = process.env;
  if (KEY && KEY_PASS) return { KEY, KEY_PASS };
  if (KEY || KEY_PASS) {
    console.error("The signing key needs both: KEY, the key store's path, and KEY_PASS, its password.");
    process.exit(1);
  }
  const folder = `${process.env.XDG_DATA_HOME ?? `${homedir()}/.local/share`}/kestrova`;
  const [store, password] = [`${folder}/android.keystore`, `${folder}/android.password`];
  if (!existsSync(store)) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (!existsSync(password)) writeFileSync(password, randomBytes(24).toString("hex"), { mode: 0o600 });
    const made = { KEY_PASS: readFileSync(password, "utf8") };
    const key = ["-keystore", store, "-storetype", "PKCS12", "-storepass:env", "KEY_PASS", "-alias", "app"];
    const kind = ["-keyalg", "RSA", "-keysize", "3072", "-validity", "10000", "-dname", "CN=Kestrova"];
    run("keytool", ["-genkeypair", ...key, ...kind], made);
    chmodSync(store, 0o600);
    console.log(`Made a signing key in ${folder}. Keep it: phones take no update without it.`);
  }
  return { KEY: store, KEY_PASS: readFileSync(password, "utf8") };
}

export function buildPackage() {
  const { VITE_API_BASE_URL: api, VITE_WEB_BASE_URL: web } = process.env;
  for (const address of [api, web].filter(Boolean)) {
    if (address.startsWith("https://") || address.startsWith(`${desk}/`) || address === desk) continue;
    console.error(`The app asks a service only over https, or the desk's own at ${desk}: ${address}`);
    process.exit(1);
  }
  const { version } = JSON.parse(readFileSync(`${root}/package.json`, "utf8"));
  const [major, minor, patch] = version.split(/[.-]/).map(Number);
  run("npx", ["vite", "build", "--mode", "android", "--outDir", `${out}-web`, "--emptyOutDir", "--logLevel", "warn"], {
    VITE_API_BASE_URL: api ?? `${desk}/api/`,
    VITE_WEB_BASE_URL: web ?? desk,
    VITE_IS_FOR_DESK: api ? "no" : "yes",
  });
  run("bash", [`${root}/android/build.sh`], {
    TOOLS: tools,
    WEB: `${out}-web`,
    OUT: out,
    VERSION: version,
    VERSION_CODE: String(major * 1_000_000 + minor * 1000 + patch),
    IS_FOR_DESK: api ? "no" : "yes",
    ...signingKey(),
  });
}
