/** What two members tell each other through the room. */
export interface Signal {
  sdp?: RTCSessionDescriptionInit;
  candidate?: RTCIceCandidateInit;
  audioMuted?: boolean;
  videoMuted?: boolean;
}

/** The flags are checked here. A description or a candidate is judged by the connection that gets it. */
export function parseSignal(data: unknown): Signal {
  if (typeof data !== "object" || data === null) return {};
  const { sdp, candidate, audioMuted, videoMuted }: Signal = data;
  const flag = (value: unknown) => (typeof value === "boolean" ? value : undefined);
  return { sdp, candidate, audioMuted: flag(audioMuted), videoMuted: flag(videoMuted) };
}
