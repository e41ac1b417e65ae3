const radians = Math.PI / 180;
/** The cosine of 45°: less is left of the screen's upward look when the phone stands rather than lies. */
const standing = Math.SQRT1_2;

/**
 * Where a phone points, in degrees clockwise from north, from its turns around z, x and y as a browser tells them. Lying, it
 * points with its top edge; standing, with its back, as for a photo: there the top edge looks up, and a little farther it
 * looks back.
 */
export function headingOf(alpha: number, beta: number, gamma: number) {
  const [sinA, cosA] = [Math.sin(alpha * radians), Math.cos(alpha * radians)];
  const [sinB, cosB] = [Math.sin(beta * radians), Math.cos(beta * radians)];
  const [sinG, cosG] = [Math.sin(gamma * radians), Math.cos(gamma * radians)];
  const [east, north] =
    Math.abs(cosB * cosG) > standing
      ? [-sinA * cosB, cosA * cosB]
      : [-cosA * sinG - sinA * sinB * cosG, -sinA * sinG + cosA * sinB * cosG];
  return (Math.atan2(east, north) / radians + 360) % 360;
}
