/**
 * What the detector's WebAssembly build asks of Node: read-only files in memory, two ways to print, and a few fields of
 * `process`. Must be imported before that package.
 */
type Entry = { readonly ino: number; readonly data: Uint8Array };
type Storage = { readonly files: Map<string, Entry>; readonly open: Map<number, Entry> };

// On the global object, since the development server bundles the package with a copy of this module.
const scope = globalThis as unknown as { detectorFiles?: Storage; process?: object };
const { files, open } = (scope.detectorFiles ??= { files: new Map(), open: new Map() });
const firstFreeDescriptor = 10;
const time = new Date(0);

function fail(code: string, subject: unknown): never {
  throw Object.assign(new Error(`${code}: ${String(subject)}`), { code });
}

/** As much as the library looks at. */
const describe = ({ ino, data }: Entry) => ({
  ino,
  mode: 0o100644,
  size: data.length,
  atime: time,
  mtime: time,
  ctime: time,
});

export const lstatSync = (path: string) => describe(files.get(path) ?? fail("ENOENT", path));
export const statSync = lstatSync;
export const fstatSync = (descriptor: number) => describe(open.get(descriptor) ?? fail("EBADF", descriptor));

export function openSync(path: string) {
  const descriptor = Math.max(firstFreeDescriptor, ...open.keys()) + 1;
  open.set(descriptor, files.get(path) ?? fail("ENOENT", path));
  return descriptor;
}

export const closeSync = (descriptor: number) => void open.delete(descriptor);

export function readSync(
  descriptor: number,
  buffer: ArrayBufferView,
  offset: number,
  length: number,
  position: number,
) {
  const { data } = open.get(descriptor) ?? fail("EBADF", descriptor);
  const part = data.subarray(Number(position), Number(position) + length);
  new Uint8Array(buffer.buffer, buffer.byteOffset).set(part, offset);
  return part.length;
}

/** The library prints here why it refuses a model; it throws nothing. */
export const printed: string[] = [];

export function writeSync(descriptor: number, buffer: ArrayBufferView, offset: number, length: number) {
  if (descriptor !== 1 && descriptor !== 2) fail("EROFS", descriptor);
  printed.push(new TextDecoder().decode(new Uint8Array(buffer.buffer, buffer.byteOffset + offset, length).slice()));
  if (printed.length > 50) printed.shift();
  return length;
}

export default { statSync, lstatSync, fstatSync, openSync, closeSync, readSync, writeSync };

/** Puts a file where the library can open it. */
export const writeFile = (path: string, data: Uint8Array) => void files.set(path, { ino: files.size + 1, data });

scope.process ??= {
  versions: { node: "20.0.0" },
  platform: "linux",
  argv: [],
  env: {},
  cwd: () => "/",
  binding: () => ({ fs: {} }),
};
