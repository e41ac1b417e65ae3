/** Sets an entry as the newest one of a map, which then forgets its oldest if it holds more than so many. */
export function keepNewest<Value>(map: Map<string, Value>, key: string, value: Value, most: number) {
  map.delete(key);
  map.set(key, value);
  const [oldest] = map.keys();
  if (map.size > most) map.delete(oldest!);
}
