import { getRequestListener } from "@hono/node-server";
import type { Connect, Plugin } from "vite";
import { createLocalCloud, isCloudPath } from "./local-cloud.ts";
import { mindSettings } from "./mind/mind-settings.ts";

/** Answers the cloud service's addresses in Vite's development and preview servers. */
export function localCloud(): Plugin {
  const answer = getRequestListener(
    createLocalCloud({ printCall: console.log, mind: mindSettings(process.env) }).fetch,
    {
      overrideGlobalObjects: false,
    },
  );
  const middleware: Connect.NextHandleFunction = (request, response, next) => {
    if (isCloudPath(request.url ?? "")) void answer(request, response);
    else next();
  };
  return {
    name: "local-cloud",
    configureServer: (server) => void server.middlewares.use(middleware),
    configurePreviewServer: (server) => void server.middlewares.use(middleware),
  };
}
