import type { MiddlewareHandler } from "hono";
import type { CloudEnv } from "../cloud-env.ts";
import { Refusal, codes } from "../envelope.ts";

/** An address on the network comes back as its own when this machine calls it. */
function isThisMachine({ remoteAddress = "", localAddress }: { remoteAddress?: string; localAddress?: string }) {
  return /^(?:::1$|(?:::ffff:)?127\.)/.test(remoteAddress) || remoteAddress === localAddress;
}

/** A page elsewhere can give its own name this machine's address, but no certificate for it. */
const isOwnName = ({ protocol, hostname }: URL) =>
  protocol === "https:" || /^(?:(?:.+\.)?localhost|[\d.]+|\[.+\])$/.test(hostname);

/** The desk's controls log people in and show the codes of their phones: only pages of this service on this machine get them. */
export const onlyThisDesk: MiddlewareHandler<CloudEnv> = async (c, next) => {
  const socket = c.env?.incoming?.socket;
  const url = new URL(c.req.url);
  const isOwnPage =
    (c.req.header("Origin") ?? url.origin) === url.origin &&
    ["same-origin", "none"].includes(c.req.header("Sec-Fetch-Site") ?? "none");
  if ((socket && !isThisMachine(socket)) || !isOwnName(url) || !isOwnPage) {
    throw new Refusal(403, codes.badRequest, "只回答本机上自己的页面");
  }
  await next();
};
