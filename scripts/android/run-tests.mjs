// Builds the Android package and tries it.
import { run } from "../set-up.mjs";
import { buildPackage } from "./build-package.mjs";
import { compileTests } from "./test-package.mjs";

buildPackage();
compileTests();
const reports = ["--reporter=default", "--reporter=json", "--outputFile.json=test-results/android.json"];
run("npx", ["vitest", "run", "--project", "android", ...reports], { ANDROID_PACKAGE: "built" });
