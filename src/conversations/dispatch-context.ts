/** What an agent is told with a command about the conversation that it belongs to. */
export type DispatchContext = {
  readonly attributes: Readonly<Record<string, unknown>>;
  readonly variables: Readonly<Record<string, unknown>>;
  readonly conversationId: string;
};

/** A copy for one command: the session never gets into the kept context. */
export function withSessionId(context: DispatchContext, sessionId: string): DispatchContext {
  return { ...context, attributes: {}, variables: { ...context.variables, sessionId } };
}
