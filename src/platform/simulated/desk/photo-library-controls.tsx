import { useEffect, useRef } from "react";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { Switch } from "./switch.tsx";
import { useWatched } from "./use-watched.ts";

/** The newest picture among the phone's photos, the way to put another one there, and whether there is room for more. */
export function PhotoLibraryControls({ phone: { photoLibrary } }: { phone: SimulatedPhone }) {
  const count = useWatched(() => photoLibrary.photos.length);
  const picture = useRef<HTMLImageElement>(null);
  useEffect(() => {
    const newest = photoLibrary.photos[count - 1];
    if (!newest) return undefined;
    const address = (picture.current!.src = URL.createObjectURL(newest.image));
    return () => URL.revokeObjectURL(address);
  }, [photoLibrary, count]);
  return (
    <div>
      <label>
        放进一张照片{" "}
        <input
          type="file"
          accept="image/*"
          onChange={({ target }) => {
            for (const image of target.files ?? []) photoLibrary.photos.push({ name: image.name, image });
            target.value = "";
          }}
        />
      </label>
      <Switch label="相册已满" onChange={(isOn) => (photoLibrary.isFull = isOn)} />
      {count > 0 ? <img ref={picture} alt="最新的照片" width="200" /> : "还没有照片"}
    </div>
  );
}
