/** The sharper picture beside a photo. */
export const toHdImagePath = (path: string) => variantOf(path, "_hd.jpg");

/** The small picture beside a photo. */
export const toThumbnailImagePath = (path: string) => variantOf(path, "_thumb.jpg");

/** Never the path itself, else the photo would be overwritten. */
function variantOf(path: string, ending: string) {
  return path.includes(".jpg") ? path.replaceAll(".jpg", ending) : path.replace(/\.[^./]*$/, "") + ending;
}
