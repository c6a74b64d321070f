import { t } from "../../foundation/i18n/translate";
import { isLongEnough } from "./query";

/** Newest first. */
type Hits = readonly { sentAt: number }[];

export interface SearchPosition {
  query: string;
  index: number;
  /** The number of hits loaded so far. */
  total: number;
  hasMore: boolean;
  loading: boolean;
  unavailable: boolean;
}

export function searchPositionLine(position: SearchPosition): string | undefined {
  const { query, index, total, hasMore, loading, unavailable } = position;
  if (unavailable) return t("chats.search.unavailable");
  if (!isLongEnough(query)) return undefined;
  if (total === 0) return loading ? undefined : t("chats.search.nothing");
  return t("chats.search.position", { current: index + 1, total: hasMore ? `${total}+` : `${total}` });
}

/** The hit that was sent nearest to the anchor time; of two, the newer. */
export function hitIndexAt(hits: Hits, anchor: number | undefined): number {
  if (anchor === undefined || hits.length === 0) return 0;
  const distances = hits.map(({ sentAt }) => Math.abs(sentAt - anchor));
  return distances.indexOf(distances.reduce((a, b) => Math.min(a, b)));
}

/** Without an anchor the search stands before its newest hit. */
export function adjacentHitIndex(
  hits: Hits,
  anchor: number | undefined,
  direction: "older" | "newer",
): number | undefined {
  const from = anchor ?? Number.POSITIVE_INFINITY;
  const index =
    direction === "older"
      ? hits.findIndex(({ sentAt }) => sentAt < from)
      : hits.findLastIndex(({ sentAt }) => sentAt > from);
  return index < 0 ? undefined : index;
}
