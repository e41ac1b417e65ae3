import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { createServer as createHttpServer } from "node:http";
import { createServer as createHttpsServer } from "node:https";
import {
  type AddressInfo,
  type ListenOptions,
  type Server as NetServer,
  createServer as createNetServer,
} from "node:net";
import { fileURLToPath } from "node:url";
import { getRequestListener } from "@hono/node-server";
import { serveStatic } from "@hono/node-server/serve-static";
import { Hono } from "hono";
import { createLocalCloud, isCloudPath } from "./local-cloud.ts";
import { mindSettings } from "./mind/mind-settings.ts";
import { prepareLines } from "./transit/transit-room.ts";

const defaultPort = 4173;
const { PORT, HTTPS_CERT, HTTPS_KEY } = process.env;

function fail(message: string): never {
  console.error(message);
  process.exit(1);
}

function settingsOrEnd() {
  try {
    return mindSettings(process.env);
  } catch (error) {
    return fail((error as Error).message);
  }
}

function builtApp(): Hono {
  const folder = fileURLToPath(new URL("../dist", import.meta.url));
  const app = new Hono();
  if (!existsSync(folder)) {
    const message = "The app is not built yet: run npm run build, then start again.";
    console.error(message);
    return app.get("*", (c) => c.text(message, 404));
  }
  const cacheControl = (path: string) =>
    path.startsWith("/app/") ? "public, max-age=31536000, immutable" : "no-cache";
  return app.get(
    "*",
    serveStatic({
      root: folder,
      precompressed: true,
      onFound: (_, c) => c.header("Cache-Control", cacheControl(c.req.path)),
    }),
  );
}

if (!HTTPS_CERT !== !HTTPS_KEY) fail("Set both HTTPS_CERT and HTTPS_KEY, or neither.");
const port = PORT ? Number(PORT) : defaultPort;
if (!Number.isInteger(port) || port < 0 || port > 65535) fail(`PORT is not a port number: ${PORT}`);

const app = builtApp();
const cloud = createLocalCloud({ mind: settingsOrEnd() });
const listener = getRequestListener((request, env) =>
  isCloudPath(new URL(request.url).pathname) ? cloud.fetch(request, env) : app.fetch(request, env),
);
const server =
  HTTPS_CERT && HTTPS_KEY
    ? createHttpsServer({ cert: readFileSync(HTTPS_CERT), key: readFileSync(HTTPS_KEY) }, listener)
    : createHttpServer(listener);

/** Without encryption only this machine is served: "localhost", which is two addresses, and what comes by cable. */
const secondServer = createNetServer((socket) => server.emit("connection", socket));

async function listen(on: number) {
  try {
    if (HTTPS_CERT) return await begin(server, { port: on });
    const port = await begin(server, { port: on, host: "127.0.0.1" });
    await begin(secondServer, { port, host: "::1" }).catch((error: NodeJS.ErrnoException) => {
      // A machine may have only the first.
      if (error.code === "EADDRINUSE") throw error;
    });
    return port;
  } catch (error) {
    server.close();
    const { code, message } = error as NodeJS.ErrnoException;
    if (code !== "EADDRINUSE") return fail(message);
    if (PORT) return fail(`Port ${on} is taken: end what uses it, or choose another PORT.`);
    return listen(on + 1);
  }
}

/** Answers the port. */
async function begin(one: NetServer, address: ListenOptions): Promise<number> {
  one.listen(address);
  await once(one, "listening");
  return (one.address() as AddressInfo).port;
}

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, () => {
    server.close(() => process.exit(0));
    server.closeAllConnections();
  });
}
const taken = await listen(port);
// A map that can't be read is told to whoever asks for a place.
prepareLines().catch(() => {});
console.log(`${HTTPS_CERT ? "https" : "http"}://localhost:${taken}/`);
