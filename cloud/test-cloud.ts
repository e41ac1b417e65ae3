import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { getRequestListener } from "@hono/node-server";
import { type LocalCloudOptions, createLocalCloud } from "./local-cloud.ts";

/** A phone that talks to a local cloud on a free port of its own. */
export async function startCloud(options: LocalCloudOptions = {}) {
  const cloud = createLocalCloud({ print: () => {}, pauses: 0, ...options });
  const server = createServer(getRequestListener(cloud.fetch, { overrideGlobalObjects: false }));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  function phone(name: string) {
    const headers: Record<string, string> = { "X-Phone": name };
    const call = (path: string, init: Omit<RequestInit, "headers"> & { headers?: Record<string, string> } = {}) =>
      fetch(`${origin}${path}`, { ...init, headers: { ...headers, ...init.headers } });
    const post = (path: string, body: unknown) =>
      call(path, {
        method: "POST",
        ...(body instanceof FormData
          ? { body }
          : { body: JSON.stringify(body), headers: { "Content-Type": "application/json" } }),
      });
    return {
      call,
      post,
      useToken: (authorization: string) => void (headers.Authorization = authorization),
      async logIn(user = "ming") {
        const stores = (await (await post(`/local/users/${user}`, {})).json()) as {
          preferences: Record<string, unknown>;
          secrets: Record<"access_token" | "user_info" | "session_id" | "device_id", string>;
        };
        headers.Authorization = stores.secrets.access_token;
        return stores;
      },
    };
  }

  const close = () =>
    new Promise<void>((resolve) => {
      server.close(() => resolve());
      server.closeAllConnections();
    });
  return { origin, phone, close };
}
