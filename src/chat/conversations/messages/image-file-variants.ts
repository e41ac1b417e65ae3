/** The sharper picture beside a photo. */
export const toHdImagePath = (path: string) => path.replaceAll(".jpg", "_hd.jpg");

/** The small picture beside a photo. */
export const toThumbnailImagePath = (path: string) => path.replaceAll(".jpg", "_thumb.jpg");
