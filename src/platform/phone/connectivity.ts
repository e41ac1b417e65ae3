export type ConnectionKind = "wifi" | "mobile" | "ethernet" | "bluetooth" | "vpn" | "other" | "none";

/** Whether the cloud service can be within reach. */
export function hasNetworkConnection(kinds: readonly ConnectionKind[]) {
  return kinds.some((kind) => kind === "wifi" || kind === "mobile" || kind === "ethernet");
}

export interface Connectivity {
  kinds(): Promise<ConnectionKind[]>;
  onChange(listener: (kinds: ConnectionKind[]) => void): () => void;
}
