import type { Context, MiddlewareHandler } from "hono";
import type { CloudEnv } from "../cloud-env.ts";
import { Refusal, codes } from "../envelope.ts";

/** An address on the network comes back as its own when this machine calls it. */
export function isFromThisMachine(c: Context<CloudEnv>): boolean {
  const socket = c.env?.incoming?.socket;
  if (!socket) return true;
  const { remoteAddress = "", localAddress } = socket;
  return /^(?:::1$|(?:::ffff:)?127\.)/.test(remoteAddress) || remoteAddress === localAddress;
}

/** A page elsewhere can give its own name this machine's address, but no certificate for it. */
const isOwnName = ({ protocol, hostname }: URL) =>
  protocol === "https:" || /^(?:(?:.+\.)?localhost|[\d.]+|\[.+\])$/.test(hostname);

/** The page of the Android app. What it asks through the phone's own network bears no origin at all. */
export const appOrigins = ["https://app.kestrova.example"];

const refusal = (message: string) => new Refusal(403, codes.badRequest, message);

/** Pages of the app call this service, and whatever is no page. A page of somebody else's would do it in its visitor's name. */
export const onlyOwnPages: MiddlewareHandler<CloudEnv> = async (c, next) => {
  const url = new URL(c.req.url);
  const origin = c.req.header("Origin");
  const isOwnOrigin = origin === undefined || origin === url.origin || appOrigins.includes(origin);
  // Pictures, frames and forms come without an origin.
  const isForeign = !origin && ["cross-site", "same-site"].includes(c.req.header("Sec-Fetch-Site") ?? "");
  if (!isOwnName(url) || !isOwnOrigin || isForeign) throw refusal("只回答自己的页面");
  await next();
};

/** The desk's controls log people in and show the codes of their phones: only pages of this service on this machine get them. */
export const onlyThisDesk: MiddlewareHandler<CloudEnv> = async (c, next) => {
  const { origin } = new URL(c.req.url);
  const isOwnPage =
    (c.req.header("Origin") ?? origin) === origin &&
    ["same-origin", "none"].includes(c.req.header("Sec-Fetch-Site") ?? "none");
  if (!isFromThisMachine(c) || !isOwnName(new URL(c.req.url)) || !isOwnPage) throw refusal("只回答本机上自己的页面");
  await next();
};
