/** One for all messages, and a second way in for what is large: see `Host`. */
export type HostPorts = readonly [port: MessagePort, largePort?: MessagePort];

/**
 * The host hands its ports to the page once that has loaded, and only to the main frame of the app's own address. They come
 * when it likes: whoever wants them listens from the first moment on.
 */
export function receiveHostPorts() {
  return new Promise<HostPorts>((resolve) =>
    addEventListener("message", function hear({ data, ports, source }) {
      // A frame has a source of its own: no foreign page may pass for the host.
      if (data !== "host" || (source && source !== window) || !ports[0]) return;
      removeEventListener("message", hear);
      resolve([ports[0], ports[1]]);
    }),
  );
}
