/*
 * Measures the thread time that sending a photo through the host's ports takes, and adds the
 * package's size if one has been built. The page makes the host itself, with a worker at the far
 * end of the port for large data, and leaves its sending function on the window. The benchmark
 * then calls that function nine times, reads the thread's time after each, and reports the median.
 */
import { existsSync, statSync } from "node:fs";
import { apk } from "../../android/build-package.mjs";
import { median, repeat, type Figure, type Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

/** What a photo costs the page on its way to the host, whose ports are the browser's here. */
const android: Measurement = async ({ openModulePage }) => {
  const page = await openModulePage();
  await page.evaluate(async () => {
    const { Host } = (await import(
      /* @vite-ignore */ `${location.origin}/src/platform/android/host.ts`
    )) as typeof import("../../../src/platform/android/host.ts");
    // The other end of this channel is not kept, so no answer comes back on it. Sending therefore
    // goes by the worker's message instead.
    const { port1 } = new MessageChannel();
    const { port1: largePort, port2 } = new MessageChannel();
    // The host lies in another process: what it receives costs the page nothing.
    const code = "onmessage = ({ data }) => (data.onmessage = () => postMessage('received'))";
    const receiver = new Worker(URL.createObjectURL(new Blob([code])));
    receiver.postMessage(port2, [port2]);
    const host = new Host(port1, largePort);
    // The browser fills at most 65,536 random bytes at once. A sixteenth of the photo is 62,500,
    // and the blob below repeats it 16 times to reach 1,000,000.
    const photo = crypto.getRandomValues(new Uint8Array(1_000_000 >> 4));
    const body = new Blob(Array.from({ length: 16 }, () => photo));
    const send = () => {
      void host.callWithBytes("host/network", "request", { id: "photo", body });
      // Set after the call, yet in time: the worker's message can only be handled once this
      // function has returned to the event loop.
      return new Promise((resolve) => (receiver.onmessage = resolve));
    };
    await send(); // starts the worker
    Object.assign(window, { send });
  });
  const worked = await watchThread(page);
  const costs = await repeat(9, async () => {
    // The promise yields a message event, which is of no use outside the page; the last step drops
    // it.
    await page.evaluate(() => (window as unknown as { send: () => Promise<unknown> }).send().then(() => {}));
    return worked();
  });
  const size: Figure[] = existsSync(apk) ? [["the package", statSync(apk).size / 1e6, "MB"]] : [];
  return [...size, ["the page's thread for a photo of 1 MB through the host", median(costs), "ms"]];
};
export default android;
