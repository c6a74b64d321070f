import { type ThreadItem, UNREAD_DIVIDER_KEY } from "../../chatdata/thread/threadItems";
import { threadIndexOf, threadItemKey } from "../../chatdata/thread/threadLookup";
import { setTimer } from "../../platform/clock";
import type { ScrollToMessageOptions } from "./messageListProps";

/** Lets an animated scroll end before the caller goes on. */
const SETTLE_MS = 450;
const RETRY_MS = 120;
const MAX_RETRIES = 3;
/** A long glide outlasts the settle time. One that has not ended this much later is taken to be stuck. */
const MAX_OVERTIME_MS = 10 * RETRY_MS;

export interface ScrollerHost {
  /** Newest first. */
  items(): readonly ThreadItem[];
  /** Resolves when the list has come to rest. */
  scrollToRow(key: string, viewPosition: number, isRetry: boolean): Promise<void>;
  hasArrived(key: string): boolean;
  /** Scrolls to the end of the list if that leaves the row on screen. */
  goOnToEnd(key: string): void;
  /** Runs before the caller goes on. */
  onSettled(): void;
}

interface ScrollRequest extends ScrollToMessageOptions {
  senderId: string;
  msgId: string;
  attempts: number;
  settle(): void;
}

/** Scrolls to one message at a time. Whatever happens, and whatever the list answers, every call resolves. */
export function createMessageScroller(host: ScrollerHost) {
  let pending: ScrollRequest | undefined;
  let cancelTimer: (() => void) | undefined;

  function release() {
    cancelTimer?.();
    pending?.settle();
    pending = undefined;
  }

  function finish(request: ScrollRequest | undefined) {
    if (!request || request !== pending) return;
    release();
    host.onSettled();
  }

  async function attempt(request: ScrollRequest) {
    const keys = keysOf(host.items(), request);
    if (!keys) return finish(request);
    const isRetry = request.attempts++ > 0;
    let mayBeGliding = !isRetry;

    // Rows far away have only estimated heights, so the first scroll may fall short. A retry waits for the end
    // of a glide, because the browser would add what is left of that glide to the retry's jump.
    const check = (overtimeMs: number) => {
      const hasArrived = host.hasArrived(keys.target);
      if (hasArrived && request.orEnd) host.goOnToEnd(keys.message);
      if (hasArrived || request.attempts > MAX_RETRIES) return finish(request);
      if (!mayBeGliding || overtimeMs >= MAX_OVERTIME_MS) return void attempt(request);
      cancelTimer = setTimer(() => check(overtimeMs + RETRY_MS), RETRY_MS);
    };
    cancelTimer = setTimer(() => check(0), isRetry ? RETRY_MS : SETTLE_MS);
    try {
      await host.scrollToRow(keys.target, request.viewPosition ?? 0.5, isRetry);
      mayBeGliding = false;
    } catch (error) {
      console.warn("[chat] scrollToMessage не удался:", error);
      finish(request);
    }
  }

  function scrollToMessage(senderId: string, msgId: string, options?: ScrollToMessageOptions): Promise<void> {
    if (threadIndexOf(host.items(), senderId, msgId) < 0) {
      host.onSettled();
      return Promise.resolve();
    }
    release();
    return new Promise((settle) => {
      pending = { ...options, senderId, msgId, attempts: 0, settle };
      void attempt(pending);
    });
  }

  return {
    scrollToMessage,
    isBusy: () => pending !== undefined,
    /** Ends the pending scroll, because the user or other code is moving the list now. */
    giveWay: () => finish(pending),
    stop: release,
  };
}

function keysOf(items: readonly ThreadItem[], request: ScrollRequest) {
  const index = threadIndexOf(items, request.senderId, request.msgId);
  const item = items[index];
  if (!item) return undefined;
  const message = threadItemKey(item);
  const toDivider = request.withUnreadDivider && items[index + 1]?.type === "unread";
  return { message, target: toDivider ? UNREAD_DIVIDER_KEY : message };
}
