import { box, filmSize, type Pencil } from "./film-scenery.ts";

const addresses = [
  new URL("./photos/table-with-coffee.jpg", import.meta.url),
  new URL("./photos/cat.jpg", import.meta.url),
  new URL("./photos/person.jpg", import.meta.url),
];
const secondsAtEach = 20;
const secondsToTurn = 1.5;

const photos: ImageBitmap[] = [];
let isLoading = false;

async function load() {
  isLoading = true;
  const pictures = addresses.map(async (address) => createImageBitmap(await (await fetch(address)).blob()));
  photos.push(...(await Promise.all(pictures)));
}

/** Where the phone points: 0 at the first photo, 1 at the second; it rests at each, and turns on. */
function directionAt(seconds: number): number {
  const turned = Math.max((seconds % secondsAtEach) - (secondsAtEach - secondsToTurn), 0) / secondsToTurn;
  return Math.floor(seconds / secondsAtEach) + turned * turned * (3 - 2 * turned);
}

/** Changes while the phone turns, and when the photos have come. */
export const photoPicture = (seconds: number) => (photos.length > 0 ? directionAt(seconds) : -1);

/** Real photographs side by side on a wall, all around the phone. */
export function drawPhotos(g: Pencil, seconds: number) {
  if (!isLoading) load().catch(() => (isLoading = false));
  const { width, height } = filmSize;
  box(g, "#8a8378", 0, 0, width, height);
  const direction = directionAt(seconds);
  for (const next of [0, 1]) {
    const photo = photos[(Math.floor(direction) + next) % photos.length];
    if (!photo) continue;
    const tall = (photo.height / photo.width) * width;
    g.drawImage(photo, (next - (direction % 1)) * width, (height - tall) / 2, width, tall);
  }
}
