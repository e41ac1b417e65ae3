/** A conversation and whose it is. It is kept in that user's database, whoever is signed in. */
export type Conversation = {
  /** Nobody for the guest. */
  readonly userId: string | undefined;
  readonly id: string;
};

export const guestConversation: Conversation = { userId: undefined, id: "default" };

/** A user's own conversation bears the user's id. */
export const conversationOf = (userId: string | undefined): Conversation =>
  userId ? { userId, id: userId } : guestConversation;

export const isSameConversation = (one: Conversation, other: Conversation) =>
  one.id === other.id && one.userId === other.userId;
