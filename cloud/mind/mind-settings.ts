/** A server that speaks the OpenAI protocol, on this desk or elsewhere, and one of its models. */
export type ModelServer = {
  /** Up to "/v1". */
  readonly url: string;
  readonly key?: string | undefined;
  readonly model: string;
};

export type MindSettings = {
  /** Answers questions, about pictures too. */
  readonly answering?: ModelServer | undefined;
  /** Writes down what is said. */
  readonly hearing?: ModelServer | undefined;
  /** So many milliseconds a server may be silent. The app itself waits 50 seconds for the first word. */
  readonly patience?: number;
  readonly print?: (line: string) => void;
};

function checkUrl(name: string, url: string | undefined) {
  const { username = "-", protocol = "" } = url && URL.canParse(url) ? new URL(url) : {};
  if (!url || username || !/^https?:$/.test(protocol)) {
    throw new Error(`${name} must be the address of a server, from http:// up to /v1, without a name or a password.`);
  }
  return url;
}

/** What `MODEL_URL`, `MODEL` and `MODEL_KEY` set, and the same for speech, which may have a server of its own. */
export function mindSettings(environment: NodeJS.ProcessEnv): MindSettings | undefined {
  const { MODEL_URL, MODEL, MODEL_KEY, SPEECH_URL, SPEECH_MODEL, SPEECH_KEY } = environment;
  if (!MODEL_URL && !MODEL && !SPEECH_URL && !SPEECH_MODEL) return undefined;
  if (MODEL_URL && !MODEL && !SPEECH_MODEL) {
    throw new Error("Set MODEL, too: the name of a model on the server of MODEL_URL.");
  }
  if (SPEECH_URL && !SPEECH_MODEL) {
    throw new Error("Set SPEECH_MODEL, too: the name of a model on the server of SPEECH_URL.");
  }
  const answering = MODEL ? { url: checkUrl("MODEL_URL", MODEL_URL), key: MODEL_KEY, model: MODEL } : undefined;
  if (!SPEECH_MODEL) return { answering };
  // A key is for its own server.
  const [name, url, key] = SPEECH_URL
    ? ["SPEECH_URL", SPEECH_URL, SPEECH_KEY]
    : ["MODEL_URL", MODEL_URL, SPEECH_KEY ?? MODEL_KEY];
  return { answering, hearing: { url: checkUrl(name, url), key, model: SPEECH_MODEL } };
}
