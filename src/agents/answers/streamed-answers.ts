import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import type { HttpClient, HttpClientType, StreamListener } from "../../core/cloud/http-client.ts";
import { answerFailure, AnswerGapError, EmptyAnswerError, type AnsweringService } from "./answer-failure.ts";

type AnswerRequest = {
  readonly service: AnsweringService;
  readonly body: Readonly<Record<string, unknown>>;
  /** Streaming; it grows with each piece of the answer. */
  readonly reply: Pick<AgentMessage, "appendStreamText" | "stream">;
  /** Says when nobody waits for the answer any more. */
  readonly signal: AbortSignal;
  /** How long the service may be silent. */
  readonly client?: HttpClientType;
  /** Whether the first piece, too, has to come within the limit between two pieces. */
  readonly limitsFirstPiece?: boolean;
};

/** Asks the cloud service what it answers piece by piece. */
export class StreamedAnswers {
  constructor(
    private readonly http: HttpClient,
    /** Milliseconds between two pieces. The first one may take as long as the client lets it. */
    private readonly gapLimit = 10_000,
  ) {}

  /**
   * Gives the whole answer, or fails with what to tell the user. It also fails, at once and with nothing to tell, when the
   * signal comes or somebody else has ended the reply, as by deleting it.
   */
  async receive({ service, body, reply, signal, client, limitsFirstPiece = false }: AnswerRequest) {
    signal.throwIfAborted();
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    const fail = (error: unknown) => {
      // What else has come with the failure is not heard.
      giveUp();
      reject(answerFailure(error, service));
    };
    let answer = "";
    const limitGap = () => setTimeout(() => fail(new AnswerGapError()), this.gapLimit);
    let gap = limitsFirstPiece ? limitGap() : undefined;
    const listener: StreamListener = {
      text: (piece) => {
        answer += piece;
        if (piece !== "") reply.appendStreamText(piece);
        clearTimeout(gap);
        if (answer !== "") gap = limitGap();
      },
      error: fail,
      done: () => (answer.trim() === "" ? fail(new EmptyAnswerError()) : resolve(answer)),
    };
    const giveUp = this.http.postStream(service.path, body, listener, client);
    const abandon = () => fail(new Error("已经不需要回答"));
    signal.addEventListener("abort", abandon);
    const stopFollowing = reply.stream.add(({ type }) => type === "end" && abandon());
    try {
      return await promise;
    } finally {
      clearTimeout(gap);
      stopFollowing();
      signal.removeEventListener("abort", abandon);
    }
  }
}
