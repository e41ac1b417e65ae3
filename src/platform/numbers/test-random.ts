/** Numbers from 0 to 1, the same ones for the same seed, which is no 0. */
export function randomFrom(seed: number) {
  let state = seed;
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
}

/** Whole numbers from 0 to below the one that is asked for, the same ones for the same seed. */
export function diceFrom(seed: number) {
  const random = randomFrom(seed);
  return (below: number) => Math.floor(random() * below);
}
