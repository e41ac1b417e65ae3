/** Numbers from 0 to 1, the same ones for the same seed, which is no 0. */
export function randomFrom(seed: number) {
  let state = seed;
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
}
