import { withTimeLimit } from "../../waiting/time-limit.ts";
import { stopTracks } from "../camera/camera-media.ts";
import { hasBegun } from "../sound/has-begun.ts";
import recorderUrl from "./recorder.worklet.ts?worker&url";
import type { SoundListener, SoundSettings, SoundSource } from "./sound-source.ts";

/** Some phones never answer while another app has the microphone. */
const openLimit = 10_000;
/** What was said last comes with them: a busy phone gets time for it. */
const lastSamplesLimit = 3000;

/** The browser's microphone, at 16 kHz through an audio worklet. */
export class CapturedSound implements SoundSource {
  async open({ autoGain, echoCancel, noiseSuppress }: SoundSettings, listener: SoundListener) {
    const opening = navigator.mediaDevices.getUserMedia({
      audio: {
        channelCount: 1,
        autoGainControl: autoGain,
        echoCancellation: echoCancel,
        noiseSuppression: noiseSuppress,
      },
    });
    const stream = await withTimeLimit(opening, openLimit, "The microphone").catch((error: unknown) => {
      opening.then(stopTracks, () => {}); // it would listen on
      throw error;
    });
    const context = new AudioContext({ sampleRate: 16000 });
    const switchOff = async () => {
      stopTracks(stream);
      if (context.state !== "closed") await context.close();
    };
    try {
      await context.audioWorklet.addModule(recorderUrl);
      if (!(await hasBegun(context))) throw new Error("The microphone works after a first touch");
      const recorder = new AudioWorkletNode(context, "recorder", { numberOfOutputs: 0, channelCount: 1 });
      const ended = Promise.withResolvers<void>();
      recorder.port.onmessage = ({ data }: MessageEvent<Int16Array<ArrayBuffer>>) =>
        data.length === 0 ? ended.resolve() : listener.samples(data);
      // Also when the permission is taken away in the browser's settings.
      stream.getTracks()[0]!.onended = () =>
        void switchOff().then(() => listener.lost(new Error("The microphone was taken away")));
      context.createMediaStreamSource(stream).connect(recorder);
      return async () => {
        stream.getTracks()[0]!.onended = null;
        recorder.port.postMessage("end");
        await withTimeLimit(ended.promise, lastSamplesLimit, "The microphone's last samples").catch(() => {});
        await switchOff();
      };
    } catch (error) {
      await switchOff();
      throw error;
    }
  }
}
