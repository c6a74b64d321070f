import type { Empty, Post } from "./method";
import type { IsoTime } from "./records";

/** A message of the service itself, signed with its Ed25519 key. */
export interface ServiceNotice {
  id: string;
  userId: string;
  /** This version knows "markdown" and "event". */
  kind: string;
  eventKey?: string;
  eventArgs?: string;
  body?: string;
  summary?: string;
  expiresAt?: IsoTime;
  createdAt: IsoTime;
  seq: number;
  signature: string;
}

export interface ServiceHistoryPage {
  messages: ServiceNotice[];
  /** The history up to and including this `seq` has been cleared. */
  startSeq: number;
  lastReadSeq: number;
}

/** The text that the signature covers. It leaves out `seq`. */
export function buildCanonical(notice: Omit<ServiceNotice, "seq" | "signature">): string {
  const { id, userId, kind, eventKey, eventArgs, body, summary, expiresAt, createdAt } = notice;
  const fields = ["v3", id, userId, kind, eventKey, eventArgs, body, summary, expiresAt, createdAt];
  return fields.map((field) => field ?? "").join("\n");
}

export interface ServiceMethods {
  /** The newest page, or the one before `offsetSeq`. */
  "service.getHistory": Post<{ offsetSeq?: number; limit: number }, ServiceHistoryPage>;
  "service.readHistory": Post<{ maxSeq: number }, Empty>;
  "service.deleteChat": Post<Empty, Empty>;
}
