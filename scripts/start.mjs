// Builds the app and serves it together with the local cloud service.
import { installPackages, run, serve } from "./set-up.mjs";

installPackages();
run("npx", ["vite", "build", "--logLevel", "warn"]);
serve(process.execPath, ["--import", "tsx", "cloud/server.ts"]);
