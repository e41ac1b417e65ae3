import { badRequest } from "../envelope.ts";

const sampleRates = [96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000, 7350];
const samplesInBlock = 1024;

const fault = (what: string) => badRequest(`file: ${what}`);

function isMp3([first = 0, second = 0, third = 0]: Uint8Array): boolean {
  const hasFrameSync = first === 0xff && (second & 0xe0) === 0xe0 && (second & 0x06) !== 0;
  return hasFrameSync || String.fromCharCode(first, second, third) === "ID3";
}

/** Gives the length of an ADTS AAC recording in seconds, of an MP3 nothing, and refuses all else. */
export function readRecording(bytes: Uint8Array): number | undefined {
  if (bytes.length === 0) throw fault("是空文件");
  if (isMp3(bytes)) return undefined;

  let samples = 0;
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
    at += frameLength;
  }
  return samples / 16000;
}
