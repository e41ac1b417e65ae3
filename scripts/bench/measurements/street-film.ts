import type { Measurement } from "../measurement.ts";
import type { countGreens } from "../street-film.ts";

const minutes = 10;

const streetFilm: Measurement = async ({ openModulePage }) => {
  const page = await openModulePage();
  const greens = await page.evaluate(
    async ([url, length]) => {
      const module = (await import(url)) as { countGreens: typeof countGreens };
      return module.countGreens(length);
    },
    ["/scripts/bench/street-film.ts", minutes] as const,
  );
  return [[`pictures taken for green in ${minutes} minutes of streets without a lamp`, greens, ""]];
};
export default streetFilm;
