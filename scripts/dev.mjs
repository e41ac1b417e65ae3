// The app with hot reload, and the local cloud service under the same address.
import { installPackages, serve } from "./set-up.mjs";

installPackages();
serve(process.execPath, [
  "node_modules/vite/bin/vite.js",
  ...(process.env.PORT ? ["--port", process.env.PORT, "--strictPort"] : []),
]);
