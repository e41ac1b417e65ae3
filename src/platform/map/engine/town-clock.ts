/** In milliseconds. Doors and timetables show China's time, also where a phone's clock or a service's shows another. */
const aheadOfUtc = 8 * 3_600_000;

/** The town's day and time: the UTC fields of this date tell them. */
export const townClock = (now = new Date()): Date => new Date(now.getTime() + aheadOfUtc);
