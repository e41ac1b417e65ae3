/** What somebody might share, by its name in the phone's address. */
const samples = {
  photo: () => drawing("image/jpeg", "photo.jpg"),
  picture: () => drawing("image/png", "picture.png"),
  video: () => new File(["no film"], "film.mp4", { type: "video/mp4" }),
  text: () => new File(["no picture"], "text.jpg", { type: "image/jpeg" }),
  gif: () => new File(["GIF89a"], "moving.gif", { type: "image/gif" }),
  /** Taken back before the app could fetch it. */
  gone: () => new File([], "gone.jpg", { type: "image/jpeg" }),
} satisfies Record<string, () => File | Promise<File>>;
export type SharedSample = keyof typeof samples;

export const sampleFiles = (names: readonly SharedSample[]) => Promise.all(names.map(async (name) => samples[name]()));

async function drawing(type: string, name: string) {
  const canvas = new OffscreenCanvas(600, 800);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#fff";
  context.fillRect(0, 0, 600, 800);
  context.fillStyle = "#000";
  context.font = "64px sans-serif";
  context.fillText("朋友的照片", 120, 400);
  return new File([await canvas.convertToBlob({ type })], name, { type });
}
