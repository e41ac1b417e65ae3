let last = 0;

/** The time in milliseconds. It is also the message's time and its place in the conversation, so it only ever grows. */
export function newMessageId() {
  last = Math.max(Date.now(), last + 1);
  return String(last);
}

/** What is stored came before, also when the phone's clock has been set back since. */
export function continueAfterMessage(time: number) {
  last = Math.max(last, time);
}
