/**
 * The host hands its port to the page once that has loaded, and only to the main frame of the app's own address. It comes when
 * it likes: whoever wants it listens from the first moment on.
 */
export function receiveHostPort() {
  return new Promise<MessagePort>((resolve) =>
    addEventListener("message", function hear({ data, ports, source }) {
      // A frame has a source of its own: no foreign page may pass for the host.
      if (data !== "host" || (source && source !== window) || !ports[0]) return;
      removeEventListener("message", hear);
      resolve(ports[0]);
    }),
  );
}
