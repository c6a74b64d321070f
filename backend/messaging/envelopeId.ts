import { randomUUID } from "node:crypto";

/**
 * A UUID of version 7, which begins with its time. Phones keep these ids in two indexes, and ids that rise
 * with time fill the last page of each, where random ones would have a page rewritten for every message.
 */
export function newEnvelopeId(nowMs: number): string {
  const time = Math.floor(nowMs).toString(16).padStart(12, "0");
  return `${time.slice(0, 8)}-${time.slice(8)}-7${randomUUID().slice(15)}`;
}
