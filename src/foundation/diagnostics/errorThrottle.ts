const BASE_WINDOW_MS = 60_000;
const LONGEST_WINDOW_MS = 1_800_000;
/** From this many kinds of error on, a new one first clears out those that have gone quiet. */
const PRUNE_THRESHOLD = 100;
const KEY_MESSAGE_LENGTH = 120;

/** Answers whether an error may be reported at the time `now`, and counts it as reported if so. */
export type ErrorThrottle = (tag: string, message: string, now: number) => boolean;

/** Each report of a kind doubles the silence after it: 1, 2, 4, 8, 16, then 30 minutes for good. */
export function createErrorThrottle(): ErrorThrottle {
  const reports = new Map<string, { at: number; sent: number }>();

  function prune(now: number) {
    for (const [key, { at }] of reports) if (now - at >= LONGEST_WINDOW_MS) reports.delete(key);
  }

  return (tag, message, now) => {
    const key = kindOf(tag, message);
    const last = reports.get(key);
    if (last && now - last.at < windowAfter(last.sent)) return false;
    if (!last && reports.size >= PRUNE_THRESHOLD) prune(now);
    reports.set(key, { at: now, sent: (last?.sent ?? 0) + 1 });
    return true;
  };
}

/** Counts, ids and time stamps do not make another kind of error. */
function kindOf(tag: string, message: string): string {
  return `${tag}|${message.slice(0, KEY_MESSAGE_LENGTH).replace(/\d+/g, "#")}`;
}

function windowAfter(sent: number): number {
  return Math.min(BASE_WINDOW_MS * 2 ** (sent - 1), LONGEST_WINDOW_MS);
}
