let last = 0;

/** The time in milliseconds. It is also the message's time and its place in the conversation, so it only ever grows. */
export function newMessageId() {
  last = Math.max(Date.now(), last + 1);
  return String(last);
}
