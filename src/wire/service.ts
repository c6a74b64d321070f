import type { Post } from "./method";
import type { IsoTime } from "./records";

/** A message of the service itself, signed with its Ed25519 key. */
export interface ServiceNotice {
  id: string;
  userId: string;
  kind: "markdown" | "event";
  eventKey?: string;
  eventArgs?: string;
  body?: string;
  summary?: string;
  expiresAt?: IsoTime;
  createdAt: IsoTime;
  seq: number;
  signature: string;
}

export interface ServiceMethods {
  "service.getHistory": Post<
    { offsetSeq?: number; limit: number },
    { messages: ServiceNotice[]; startSeq: number; lastReadSeq: number }
  >;
}
