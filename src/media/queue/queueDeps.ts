import type { OutgoingMediaRow, PreparedMedia } from "../../chatdata/model/outgoingMedia";
import type { RegisterAbort } from "../transfer/blobTransfer";
import type { QueuePhase } from "./queuePolicy";

export type OnFraction = (fraction: number) => void;

/** The engine knows nothing of files, servers or screens; this is all that it has. */
export interface MediaQueueDeps {
  store: {
    list(): Promise<OutgoingMediaRow[]>;
    update(msgId: string, fields: Partial<OutgoingMediaRow>): Promise<unknown>;
    remove(msgIds: readonly string[]): Promise<unknown>;
    existingMessageIds(msgIds: readonly string[]): Promise<ReadonlySet<string>>;
    sendingMediaWithoutRow(): Promise<string[]>;
  };
  steps: {
    prepare(
      row: OutgoingMediaRow,
      onProgress: OnFraction,
      registerAbort: RegisterAbort,
    ): Promise<PreparedMedia>;
    upload(
      row: OutgoingMediaRow,
      prepared: PreparedMedia,
      onProgress: OnFraction,
      registerAbort: RegisterAbort,
    ): Promise<void>;
    commit(row: OutgoingMediaRow): Promise<void>;
  };
  sink: {
    /** The deadline is given only while the row waits for a flood wait to end. */
    phase(row: OutgoingMediaRow, phase: QueuePhase, floodUntil?: number): void;
    forget(msgId: string): void;
    prepareProgress(row: OutgoingMediaRow, fraction?: number): void;
    /** Without a fraction the transfer is over. */
    uploadProgress(row: OutgoingMediaRow, fraction?: number): void;
    markFailed(msgId: string): void;
    markSending(msgId: string): void;
    fatal(row: OutgoingMediaRow, code: string, error?: unknown): void;
    /** Never fails. The row will not be sent; the others of its group still can, and come in their order. */
    givenUp(row: OutgoingMediaRow, others: readonly OutgoingMediaRow[]): Promise<void>;
  };
  now(): number;
  setTimer(run: () => void, ms: number): () => void;
}
