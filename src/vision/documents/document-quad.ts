/** x from the left edge, y from the top edge, as parts of the upright picture from 0 to 1. */
export type PicturePoint = { readonly x: number; readonly y: number };

/** A sheet or card in a picture. */
export type DocumentQuad = {
  readonly topLeft: PicturePoint;
  readonly topRight: PicturePoint;
  readonly bottomLeft: PicturePoint;
  readonly bottomRight: PicturePoint;
  /** 1 is the whole picture. */
  readonly area: number;
  /** The picture's width by its height: without it no angle can be told from the corners. */
  readonly pictureRatio: number;
};

type FourPoints = readonly [PicturePoint, PicturePoint, PicturePoint, PicturePoint];

/** @param corners clockwise from the top left one */
export function quadOf(corners: FourPoints, pictureRatio: number): DocumentQuad {
  const [topLeft, topRight, bottomRight, bottomLeft] = corners;
  return { topLeft, topRight, bottomLeft, bottomRight, area: areaWithin(corners), pictureRatio };
}

export function clockwiseCorners({ topLeft, topRight, bottomRight, bottomLeft }: DocumentQuad): FourPoints {
  return [topLeft, topRight, bottomRight, bottomLeft];
}

/** As the painter of outlines takes them: row by row. */
export function outlineOfQuad(quad: Omit<DocumentQuad, "area" | "pictureRatio">): FourPoints {
  const { topLeft, topRight, bottomLeft, bottomRight } = quad;
  return [topLeft, topRight, bottomLeft, bottomRight];
}

function areaWithin(corners: FourPoints) {
  const sum = corners.reduce((total, { x, y }, at) => {
    const next = corners[(at + 1) % 4]!;
    return total + x * next.y - next.x * y;
  }, 0);
  return Math.abs(sum) / 2;
}
