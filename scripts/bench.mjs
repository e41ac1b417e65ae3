// Builds the app and prints the figures that matter. `npm run bench -- NAME …` takes only those measurements.
import { installBrowser, installPackages, run } from "./set-up.mjs";

installPackages();
installBrowser();
run("npx", ["vite", "build", "--logLevel", "error", "--sourcemap", "hidden"]);
run(process.execPath, ["--import", "tsx", "scripts/bench/run-bench.ts", ...process.argv.slice(2)]);
