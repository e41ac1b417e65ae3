/** How far one colour of a pixel stands above the mean of the other two, from where a lamp may shine in it. */
export const litDominance = 22;

export const isColoured = (red: number, green: number, blue: number) => {
  const brightest = Math.max(red, green, blue);
  return brightest > 71 && brightest - Math.min(red, green, blue) > 23;
};
export const redness = (red: number, green: number, blue: number) => red - (green + blue) / 2;
export const greenness = (red: number, green: number, blue: number) => green - (red + blue) / 2;

/** How much lit red or green there is in some samples of a picture. */
export class ColourTally {
  private sampled = 0;
  private hot = 0;
  private peak = 0;
  private sum = 0;

  add(red: number, green: number, blue: number) {
    this.sampled++;
    if (!isColoured(red, green, blue)) return;
    const dominance = Math.max(redness(red, green, blue), greenness(red, green, blue));
    if (dominance < litDominance) return;
    this.hot++;
    this.peak = Math.max(this.peak, dominance);
    this.sum += Math.min(dominance, 60) / 60;
  }

  /** From 0 to 2. */
  get score() {
    if (this.hot === 0) return 0;
    const strength = Math.min((this.peak - litDominance) / 38, 1);
    return Math.min(this.hot / 12, 1) * 0.4 + strength * 0.6 + this.sum / this.sampled;
  }
}
