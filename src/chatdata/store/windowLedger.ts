import { without } from "../../foundation/records";
import type { ChatMessage } from "../model/message";
import type { Windows } from "./chatState";
import { attachTail } from "./messageOrder";

/**
 * The ledger is the store's private bookkeeping about its windows. Reads run beside the writer, so each notes
 * an epoch (a counter) when it starts, and its result is kept only if that epoch has not changed.
 */
export class WindowLedger {
  /**
   * A tail holds the messages that were committed while the conversation's window was detached, in the order
   * of arrival.
   */
  tails: Windows = {};
  /** The conversations whose next newer page is being read. */
  readonly newerLoads = new Set<string>();

  private generation = 0;
  private readonly stamps = new Map<string, number>();
  private readonly unseenChanges = new Map<string, number>();
  private readonly startedJumps = new Map<string, number>();
  private readonly appliedJumps = new Map<string, number>();

  /** Changes when the window's history is taken away, and whenever a jump starts. */
  windowEpochOf(conversationId: string): string {
    const stamp = this.stamps.get(conversationId) ?? 0;
    return `${this.generation}:${stamp}:${this.startedJumps.get(conversationId) ?? 0}`;
  }

  /** Notes the current epoch, and returns a function that tells whether it is still the same. */
  watch(conversationId: string): () => boolean {
    const epoch = this.windowEpochOf(conversationId);
    return () => this.windowEpochOf(conversationId) === epoch;
  }

  /** Starting a jump makes every earlier jump and read of the conversation stale. */
  startJump(conversationId: string): () => boolean {
    raise(this.startedJumps, conversationId);
    return this.watch(conversationId);
  }

  markJumpApplied(conversationId: string): void {
    raise(this.appliedJumps, conversationId);
  }

  appliedJumpsOf(conversationId: string): number {
    return this.appliedJumps.get(conversationId) ?? 0;
  }

  /** Something was changed that the window may not hold, so a page that is being read may be older than the change. */
  noteUnseenChange(conversationId: string): void {
    raise(this.unseenChanges, conversationId);
  }

  unseenChangesOf(conversationId: string): number {
    return this.unseenChanges.get(conversationId) ?? 0;
  }

  pushDetachedTail(conversationId: string, messages: readonly ChatMessage[]): void {
    this.tails = { ...this.tails, [conversationId]: [...(this.tails[conversationId] ?? []), ...messages] };
  }

  /** The window has reached the newest end: the tail joins it and is gone. */
  attachWindow(conversationId: string, window: ChatMessage[]): ChatMessage[] {
    const tail = this.tails[conversationId];
    this.tails = without(this.tails, conversationId);
    return attachTail(window, tail);
  }

  invalidateWindow(conversationId: string): void {
    raise(this.stamps, conversationId);
    this.tails = without(this.tails, conversationId);
  }

  invalidateAllWindows(): void {
    this.generation += 1;
    this.tails = {};
    for (const held of [this.stamps, this.startedJumps, this.appliedJumps, this.newerLoads]) held.clear();
  }
}

function raise(counts: Map<string, number>, key: string): void {
  counts.set(key, (counts.get(key) ?? 0) + 1);
}
