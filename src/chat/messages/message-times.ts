import type { ShownMessage } from "./shown-message.ts";

const halfAnHour = 30 * 60 * 1000;

/** When a message was made: its id says so, unless it is an odd one. */
export function messageTime(id: string) {
  const time = new Date(/^-?\d+$/.test(id) ? Number(id) : Number.NaN).getTime();
  return Number.isNaN(time) ? undefined : time;
}

/** The messages with which a new stretch of the conversation begins, by their ids: the time stands above them. */
export function messagesWithTime(messages: readonly Pick<ShownMessage, "message">[]): ReadonlySet<string> {
  const made = messages.flatMap(({ message: { id } }) => {
    const time = messageTime(id);
    return time === undefined ? [] : [{ id, time }];
  });
  // What was said before a message need not stand above it.
  made.sort((one, other) => one.time - other.time);
  return new Set(
    made.filter(({ time }, at) => at === 0 || time - made[at - 1]!.time >= halfAnHour).map(({ id }) => id),
  );
}
