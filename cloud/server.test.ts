import { spawn } from "node:child_process";
import { once } from "node:events";
import { connect } from "node:net";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { expect, onTestFinished, test } from "vitest";

const answers = (host: string, port: number) =>
  new Promise<boolean>((resolve) => {
    const socket = connect({ host, port });
    const end = (isOpen: boolean) => () => {
      socket.destroy();
      resolve(isOpen);
    };
    socket.on("connect", end(true)).on("error", end(false));
  });

test("without a certificate the service can be reached from this machine alone", async () => {
  const server = spawn(process.execPath, ["--import", "tsx", fileURLToPath(new URL("server.ts", import.meta.url))], {
    env: { PATH: process.env["PATH"], PORT: "0" },
    stdio: ["ignore", "pipe", "inherit"],
  });
  onTestFinished(() => void server.kill());
  const [line] = (await once(createInterface(server.stdout), "line")) as [string];
  const port = Number(/^http:\/\/localhost:(\d+)\/$/.exec(line)?.[1]);
  expect((await fetch(`http://127.0.0.1:${port}/api/v1/health/check`)).status).toBe(200);
  // Whoever listens to the network answers at this address, too.
  expect(await answers("127.0.0.2", port)).toBe(false);
});
