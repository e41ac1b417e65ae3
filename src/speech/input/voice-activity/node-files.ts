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

const normal = (path: string) =>
  `/${path
    .split("/")
    .filter((name) => name !== "" && name !== ".")
    .join("/")}`;

function describe(entry: Entry | "folder") {
  const isFolder = entry === "folder";
  const size = isFolder ? 0 : entry.data.length;
  return {
    dev: 1,
    ino: isFolder ? 0 : entry.ino,
    mode: isFolder ? 0o40755 : 0o100644,
    nlink: 1,
    uid: 0,
    gid: 0,
    rdev: 0,
    size,
    blksize: 4096,
    blocks: Math.ceil(size / 512),
    atime: time,
    mtime: time,
    ctime: time,
    isDirectory: () => isFolder,
    isFile: () => !isFolder,
    isSymbolicLink: () => false,
  };
}

export function statSync(path: string) {
  const name = normal(path);
  const entry = files.get(name);
  if (entry) return describe(entry);
  const isFolder = name === "/" || [...files.keys()].some((file) => file.startsWith(`${name}/`));
  return isFolder ? describe("folder") : fail("ENOENT", path);
}

export const lstatSync = statSync;
export const fstatSync = (descriptor: number) => describe(open.get(descriptor) ?? fail("EBADF", descriptor));

export function openSync(path: string, flags: number) {
  const asksToWrite = (flags & 3) !== 0;
  if (asksToWrite) fail("EROFS", path);
  const descriptor = Math.max(firstFreeDescriptor, ...open.keys()) + 1;
  open.set(descriptor, files.get(normal(path)) ?? fail("ENOENT", path));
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

export const readFileSync = (path: string) => (files.get(normal(path)) ?? fail("ENOENT", path)).data;

export default { statSync, lstatSync, fstatSync, openSync, closeSync, readSync, writeSync, readFileSync };

/** Puts a file where the library can open it. */
export const writeFile = (path: string, data: Uint8Array) =>
  void files.set(normal(path), { ino: files.size + 1, data });

const fileFlags = {
  O_RDONLY: 0,
  O_WRONLY: 1,
  O_RDWR: 2,
  O_CREAT: 64,
  O_EXCL: 128,
  O_NOCTTY: 256,
  O_TRUNC: 512,
  O_APPEND: 1024,
  O_NOFOLLOW: 131072,
  O_SYNC: 1052672,
};

scope.process ??= {
  versions: { node: "20.0.0" },
  platform: "linux",
  argv: [],
  env: {},
  stdin: { fd: 0 },
  cwd: () => "/",
  binding: () => ({ fs: fileFlags }),
};
