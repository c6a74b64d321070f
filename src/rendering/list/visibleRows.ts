import type { ThreadItem } from "../../chatdata/thread/threadItems";
import { isMessageItem, itemSentAt, threadItemKey } from "../../chatdata/thread/threadLookup";
import { now, setTimer } from "../../platform/clock";

/** A row that only flies past has not been seen. */
const MIN_VIEW_MS = 250;

export interface VisibleRowsHost {
  /** Newest first. */
  rowsOnScreen(): ThreadItem[];
  onVisibleChange(items: ThreadItem[]): void;
  onAnchorChange(sentAt: number | null): void;
}

/**
 * Reports the rows that have stayed on screen for a while; read marks depend on this. The list's own report
 * is not used, because it cannot be requested again and counts a row that has only just arrived.
 */
export function createVisibleRows(host: VisibleRowsHost) {
  let shownSince = new Map<string, number>();
  let visible: ThreadItem[] = [];
  let anchor: number | null | undefined;
  let cancelWait: (() => void) | undefined;

  /** To be called whenever rows may have moved or changed. */
  function look({ reportUnchanged = false } = {}) {
    const time = now();
    const rows = host.rowsOnScreen().map((item) => {
      const key = threadItemKey(item);
      // A wrong clock may have been put back since.
      return { item, key, since: Math.min(shownSince.get(key) ?? time, time) };
    });
    shownSince = new Map(rows.map(({ key, since }) => [key, since]));

    // A timer that is already running is kept, since any row that appeared after it started is due later.
    const waits = rows.map(({ since }) => since + MIN_VIEW_MS - time).filter((ms) => ms > 0);
    if (waits.length > 0) cancelWait ??= setTimer(lookAfterWait, Math.min(...waits));

    const seen = rows.filter(({ since }) => time - since >= MIN_VIEW_MS).map(({ item }) => item);
    const unchanged = seen.length === visible.length && seen.every((item, index) => item === visible[index]);
    if (reportUnchanged || !unchanged) report(seen);
  }

  function lookAfterWait() {
    cancelWait = undefined;
    look();
  }

  function stop() {
    cancelWait?.();
    cancelWait = undefined;
  }

  function report(items: ThreadItem[]) {
    visible = items;
    host.onVisibleChange(items);
    const messages = items.filter(isMessageItem);
    const middle = messages[Math.floor(messages.length / 2)];
    const sentAt = (middle && itemSentAt(middle)) ?? null;
    if (sentAt !== anchor) host.onAnchorChange(sentAt);
    anchor = sentAt;
  }

  return { look, stop };
}
