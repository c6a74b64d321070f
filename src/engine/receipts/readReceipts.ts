/*
 * Tells the server how far the user has read each conversation, and marks the position locally as
 * well. advance records the position and passes it to report, which raises the reported mark
 * before its request and takes it back if the newest report fails. Unless the user is not in the
 * chat, a failure also leaves a retry, which sends the furthest position seen, not the one that
 * failed.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { createRetries } from "../../foundation/async/retries";
import type { IsoTime } from "../../wire/records";
import { isNotParticipantError } from "../notParticipant";

interface ReadReceiptsDeps {
  readHistory(conversationId: string, maxDate: IsoTime): Promise<unknown>;
  markReadUpTo(conversationId: string, time: number): Promise<unknown>;
  onNotParticipant(conversationId: string): unknown;
}

export interface ReadReceipts {
  /** The user has seen the conversation up to this time. */
  advance(conversationId: string, time: number): void;
  /** Reports the read position again if its last report failed. */
  retry(conversationId: string): void;
  reset(): void;
}

export function createReadReceipts(deps: ReadReceiptsDeps): ReadReceipts {
  const readUpTo = new Map<string, number>();
  /** Set before the request goes out, so that scrolling does not repeat it. */
  const reportedUpTo = new Map<string, number>();
  const retries = createRetries();

  async function report(conversationId: string, time: number): Promise<void> {
    // An unknown conversation gives retry the position 0, which stops here, so nothing is sent
    // after a reset.
    if (time <= (reportedUpTo.get(conversationId) ?? 0)) return;
    reportedUpTo.set(conversationId, time);
    try {
      await deps.readHistory(conversationId, new Date(time).toISOString());
      if (reportedUpTo.get(conversationId) === time) retries.forget(conversationId);
    } catch (error) {
      // With 200 already reported, a late failure of 100 leaves the mark alone, since the report
      // of 200 covers it.
      if (reportedUpTo.get(conversationId) === time) reportedUpTo.delete(conversationId);
      if (isNotParticipantError(error)) return void deps.onNotParticipant(conversationId);
      console.warn("[chat] chat.readHistory не удался:", error);
      retries.later(conversationId, () => retry(conversationId));
    }
  }

  const retry = (conversationId: string) => void report(conversationId, readUpTo.get(conversationId) ?? 0);

  return {
    advance(conversationId, time) {
      if (time <= 0) return;
      // A scroll back to 90 after 100 must not lower what a retry will send.
      readUpTo.set(conversationId, Math.max(time, readUpTo.get(conversationId) ?? 0));
      bestEffort(deps.markReadUpTo(conversationId, time), "[chat] markReadUpTo:");
      void report(conversationId, time);
    },
    retry,
    reset() {
      readUpTo.clear();
      reportedUpTo.clear();
      retries.forgetAll();
    },
  };
}
