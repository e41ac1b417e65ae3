import {
  ADTS,
  BufferSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  Mp4OutputFormat,
  Output,
} from "mediabunny";
import { isMp3 } from "../speech/recording.ts";

/** Many servers refuse bare AAC: it goes into an .m4a file as it is, without being decoded. */
export async function recordingForModels(recording: Uint8Array): Promise<File> {
  if (isMp3(recording)) return new File([Uint8Array.from(recording)], "voice.mp3", { type: "audio/mpeg" });
  const input = new Input({ source: new BufferSource(recording), formats: [ADTS] });
  const track = await input.getPrimaryAudioTrack();
  const decoderConfig = await track?.getDecoderConfig();
  if (!track || !decoderConfig) throw new Error("The recording holds no sound");
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: "in-memory" }), target });
  const sound = new EncodedAudioPacketSource("aac");
  output.addAudioTrack(sound);
  await output.start();
  for await (const packet of new EncodedPacketSink(track).packets()) await sound.add(packet, { decoderConfig });
  await output.finalize();
  return new File([target.buffer!], "voice.m4a", { type: "audio/mp4" });
}
