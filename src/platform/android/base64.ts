/** Newer browsers do it themselves, many times faster. */
type Native = { toBase64?: () => string };

export function toBase64(bytes: Uint8Array) {
  const native = (bytes as Native).toBase64;
  if (native) return native.call(bytes);
  let text = "";
  for (let at = 0; at < bytes.length; at += 32_768) text += String.fromCharCode(...bytes.subarray(at, at + 32_768));
  return btoa(text);
}

export function fromBase64(text: string) {
  const native = (Uint8Array as unknown as { fromBase64?: (text: string) => Uint8Array<ArrayBuffer> }).fromBase64;
  return native ? native(text) : Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
