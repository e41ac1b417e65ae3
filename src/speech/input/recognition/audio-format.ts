export type AudioFormatKind = "aac" | "mp3" | "unknown";

const isId3 = (bytes: Uint8Array) => bytes.length >= 3 && String.fromCharCode(...bytes.subarray(0, 3)) === "ID3";

/** Tells a sound file by its first bytes. AAC comes first: most MP3 frames begin like its own. */
export function detectAudioFormat(bytes: Uint8Array): AudioFormatKind {
  if (bytes.length < 3) return "unknown";
  const [first, second] = bytes as unknown as [number, number];
  if (isAdts(bytes)) return "aac";
  if ((first === 0xff && (second & 0xe0) === 0xe0) || isId3(bytes)) return "mp3";
  return "unknown";
}

/** AAC in ADTS frames begins with twelve set bits. */
export const isAdts = ([first = 0, second = 0]: Uint8Array) => first === 0xff && second >> 4 === 0xf;

export function describeAudioFormat(bytes: Uint8Array, kind: AudioFormatKind) {
  if (kind === "unknown") return "未知格式";
  const name = kind.toUpperCase();
  if (bytes.length < 2) return `${name} (头信息不足)`;
  const [first, second] = bytes as unknown as [number, number];
  if (kind === "mp3") return isId3(bytes) ? "MP3 with ID3v2 tag" : `MP3 (${first} ${second})`;
  const version = second >= 0xf8 ? "MPEG-2 " : second >= 0xf0 ? "MPEG-4 " : "";
  return `${version}AAC (${first} ${second})`;
}
