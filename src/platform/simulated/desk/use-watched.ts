import { useEffect, useState } from "react";

/** Reads a value of the phone again and again: the phone tells nobody when it changes. */
export function useWatched<T extends string | number | boolean | undefined>(read: () => T) {
  const [value, setValue] = useState(read);
  useEffect(() => {
    const timer = setInterval(() => setValue(read()), 250);
    return () => clearInterval(timer);
  });
  return value;
}
