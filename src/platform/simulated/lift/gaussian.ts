/** A number around 0 that rarely strays further than 1, and never further than 3.5. */
export const gaussian = (random: () => number) => (random() + random() + random() + random() - 2) * Math.sqrt(3);
