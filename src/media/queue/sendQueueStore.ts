import { without } from "../../foundation/records";
import { create } from "../../platform/store";
import type { QueuePhase } from "./queuePolicy";

export interface QueueItem {
  phase: QueuePhase;
  /** Pausing and resuming go by this key: an album's group id, else the message id. */
  groupKey: string;
  /** The size of the prepared file. */
  bytes?: number;
  floodUntil?: number;
  /** The message itself has its file's name only after the upload. */
  fileName?: string;
  /** A picture of what has not been prepared yet. */
  previewUri?: string;
}

interface SendQueueState {
  /** By message id. */
  items: Record<string, QueueItem>;
  setItem(msgId: string, patch: Partial<QueueItem>): void;
  forget(msgId: string): void;
  reset(): void;
}

const ITEM_FIELDS = ["phase", "groupKey", "bytes", "floodUntil", "fileName", "previewUri"] as const;

export const useSendQueueStore = create<SendQueueState>()((set, get) => ({
  items: {},

  setItem(msgId, patch) {
    const before = queueItemIn(get().items, msgId);
    const item: QueueItem = { phase: "queued", groupKey: msgId, ...before, ...patch };
    if (before && ITEM_FIELDS.every((field) => before[field] === item[field])) return;
    set({ items: { ...get().items, [msgId]: item } });
  },

  forget(msgId) {
    const items = without(get().items, msgId);
    if (items !== get().items) set({ items });
  },

  reset: () => set({ items: {} }),
}));

export function useQueueItem(msgId: string): QueueItem | undefined {
  return useSendQueueStore(({ items }) => queueItemIn(items, msgId));
}

/** A peer may call its message "constructor". */
export function queueItemIn(items: Record<string, QueueItem>, msgId: string): QueueItem | undefined {
  return Object.hasOwn(items, msgId) ? items[msgId] : undefined;
}
