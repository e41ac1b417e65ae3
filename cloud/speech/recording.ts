import { badRequest } from "../envelope.ts";

const sampleRates = [96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000, 7350];
const samplesInBlock = 1024;

const fault = (what: string) => badRequest(`file: ${what}`);

export function isMp3([first = 0, second = 0, third = 0]: Uint8Array): boolean {
  const hasFrameSync = first === 0xff && (second & 0xe0) === 0xe0 && (second & 0x06) !== 0;
  return hasFrameSync || String.fromCharCode(first, second, third) === "ID3";
}

/** Two minutes at the highest rate that a phone uses. */
const mostBytes = 5_000_000;
/** An encoder spends no more on a frame in which nothing sounds. Its first frame also holds its name. */
const silentFrame = 11;

export type Recording = {
  /** Of an MP3 nothing is known. */
  readonly seconds: number | undefined;
  /** Whether not even a microphone's hiss is in it. */
  readonly isSilent: boolean;
};

/** Checks an ADTS AAC recording frame by frame, lets an MP3 pass, and refuses all else. */
export function readRecording(bytes: Uint8Array): Recording {
  if (bytes.length === 0) throw fault("是空文件");
  if (bytes.length > mostBytes) throw fault("太长");
  if (isMp3(bytes)) return { seconds: undefined, isSilent: false };

  let samples = 0;
  let isSilent = true;
  for (let at = 0; at < bytes.length;) {
    const [sync = 0, kind = 0, format = 0, size1 = 0, size2 = 0, size3 = 0, blocks = 0] = bytes.subarray(at, at + 7);
    // Twelve bits of sync, then two layer bits that are 0 in AAC.
    if (sync !== 0xff || (kind & 0xf6) !== 0xf0) {
      throw fault(at === 0 ? "不是 ADTS 格式的 AAC，也不是 MP3" : `第 ${at} 字节处不是 ADTS 帧`);
    }
    const sampleRate = sampleRates[(format >> 2) & 0x0f];
    const channels = ((format & 0x01) << 2) | (size1 >> 6);
    if (sampleRate !== 16000) throw fault(`采样率是 ${sampleRate ?? "未知"}，应为 16000`);
    if (channels !== 1) throw fault(`声道数是 ${channels}，应为 1`);
    const frameLength = ((size1 & 0x03) << 11) | (size2 << 3) | (size3 >> 5);
    if (frameLength < 7 || at + frameLength > bytes.length) throw fault("最后一帧不完整");
    samples += samplesInBlock * ((blocks & 0x03) + 1);
    if (at > 0 && frameLength > silentFrame) isSilent = false;
    at += frameLength;
  }
  return { seconds: samples / 16000, isSilent };
}
