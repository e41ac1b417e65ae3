/** 1 when the first is the newer one, -1 when the second is. */
export function compareVersions(one: string, other: string) {
  const [a, b] = [one, other].map((version) => version.split(".").map(partValue)) as [number[], number[]];
  for (let at = 0; at < Math.max(a.length, b.length); at++) {
    const difference = Math.sign((a[at] ?? 0) - (b[at] ?? 0));
    if (difference !== 0) return difference;
  }
  return 0;
}

const partValue = (part: string) => (/^[+-]?\d+$/.test(part.trim()) ? Number(part) : 0);
