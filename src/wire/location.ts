import type { Empty, Get, Post, WithPts } from "./method";
import type { IsoTime } from "./records";

export const LIVE_PERIODS_MINUTES = [30, 60, 120] as const;

/** The maps of this server are given out only to a request that carries a resource token in this header. */
export const MAP_TOKEN_HEADER = "X-Resource-Token";

export interface LiveShareAnswer extends WithPts {
  type: "liveLocation.sessionStarted" | "liveLocation.sessionJoined";
  sessionId: string;
  /** When this device's share ends. */
  until: IsoTime;
}

export interface LiveStateShare {
  userId: string;
  deviceId: string;
  until: IsoTime;
  /** The time and the sealed text of the last position; both are missing until one has been posted. */
  updatedAt?: IsoTime | null;
  ciphertext?: string | null;
}

export interface LiveStates {
  session: { sessionId: string; shares: LiveStateShare[] } | null;
}

export interface LiveLocationMethods {
  "liveLocation.share": Post<
    { conversationId: string; periodMinutes: number; newSessionId: string },
    LiveShareAnswer
  >;
  "liveLocation.update": Post<{ sessionId: string; ciphertext: string }, Empty>;
  "liveLocation.stop": Post<{ sessionId: string }, WithPts>;
  "liveLocation.getStates": Get<{ conversationId: string }, LiveStates>;
}
