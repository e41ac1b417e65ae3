/**
 * When a position was true, by the phone's own clock: satellites have another one, and browsers pass that on. A position is as
 * old as it comes later than its distance in time from the one before it. A time that goes back is that of another clock.
 */
export function phoneTime() {
  let last = { timestamp: Infinity, heard: 0, time: 0 };
  return (timestamp: number) => {
    if (timestamp === last.timestamp) return last.time;
    // Whatever its owner does to the phone's clock.
    const heard = performance.now();
    const late = timestamp < last.timestamp ? 0 : Math.max(0, heard - last.heard - (timestamp - last.timestamp));
    last = { timestamp, heard, time: Date.now() - late };
    return last.time;
  };
}
