import type { LivePicture } from "./picture.worker.ts";

/** Hands over what the track shows, picture after picture, until it is stopped. Each is the listener's to close. */
export function watchTrack(track: MediaStreamVideoTrack, hear: (picture: LivePicture) => void): () => void {
  return "MediaStreamTrackProcessor" in globalThis ? readFrames(track, hear) : drawFrames(track, hear);
}

function readFrames(track: MediaStreamVideoTrack, hear: (picture: LivePicture) => void) {
  const reader = new MediaStreamTrackProcessor({ track, maxBufferSize: 2 }).readable.getReader();
  let isStopped = false;
  const read = async () => {
    for (;;) {
      const { value, done } = await reader.read();
      if (done) return;
      if (isStopped) value.close();
      else hear(value);
    }
  };
  read().catch(reportError);
  return () => {
    isStopped = true;
    reader.cancel().catch(reportError);
  };
}

/** For a browser that gives no frames: bitmaps of a playing video. */
function drawFrames(track: MediaStreamVideoTrack, hear: (picture: LivePicture) => void) {
  const video = document.createElement("video");
  video.muted = true;
  video.srcObject = new MediaStream([track]);
  let isStopped = false;
  const next = () =>
    video.requestVideoFrameCallback(() => {
      if (isStopped) return;
      createImageBitmap(video).then((bitmap) => (isStopped ? bitmap.close() : hear(bitmap)), reportError);
      next();
    });
  next();
  video.play().catch(() => {}); // stopped before it began
  return () => {
    isStopped = true;
    video.srcObject = null;
  };
}
