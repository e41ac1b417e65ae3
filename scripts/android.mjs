// Builds the package for Android phones and says how to install it.
import { statSync } from "node:fs";
import { apk, buildPackage } from "./android/build-package.mjs";
import { installTools } from "./android/tools.mjs";
import { installPackages } from "./set-up.mjs";

installPackages();
installTools();
buildPackage();
console.log(`\n${apk}  (${(statSync(apk).size / 1e6).toFixed(1)} MB)\n\nInstall it on a phone with USB debugging:\n`);
console.log(`  adb install -r ${apk}\n`);
if (!process.env.VITE_API_BASE_URL)
  console.log("It asks this desk's service (npm start): adb reverse tcp:4173 tcp:4173\n");
