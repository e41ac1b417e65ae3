/** How a picture is handed to the finder while no light is being followed. */
export type DetectStrategy =
  /** The whole picture. */
  | "fullOnly"
  /** The whole picture; when nothing is in it, the next one in tiles. */
  | "fullPlusSliding"
  /** Tiles of 640 pixels. */
  | "slidingOnly"
  /** Squares as wide as the picture. */
  | "twoSquare";
