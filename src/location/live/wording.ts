/*
 * Puts live sharing into words for the bubble and the bar. The functions keep no state and take
 * the present time and the naming of users as arguments, so the same input gives the same choice
 * of text. The bar first drops shares that are not active, then looks for the viewer's own share
 * here, and only then at those of others.
 */
import { t } from "../../foundation/i18n/translate";
import type { LiveSessionShare, Viewer } from "./liveSession";
import { activeShares, isMineHere } from "./rules";

export const NAMED_IN_BUBBLE = 2;

const MINUTE_MS = 60_000;

type NameOf = (userId: string) => string;

export interface LiveBar {
  text: string;
  action: "stop" | "none" | "join" | "hidden";
  others: number;
}

/**
 * Rounds up and never goes below 1: 61 s gives 2, and a share just ended gives 1.
 */
export const minutesLeft = ({ until }: LiveSessionShare, now: number) =>
  Math.max(1, Math.ceil((until - now) / MINUTE_MS));

export function liveNamesText(userIds: readonly string[], nameOf: NameOf): string {
  const names = userIds
    .slice(0, NAMED_IN_BUBBLE)
    .map((userId) => nameOf(userId))
    .join(", ");
  // Five users give two names and n = 3.
  const rest = userIds.length - NAMED_IN_BUBBLE;
  return rest > 0 ? t("geo.live.namesMore", { names, n: rest }) : names;
}

export function updatedAgoText(updatedAt: number | null | undefined, now: number): string {
  if (updatedAt === null || updatedAt === undefined) return t("geo.live.noData");
  // Rounds down, so 119 s is one minute. A time slightly ahead of the clock gives a negative
  // number and reads as just now.
  const minutes = Math.floor((now - updatedAt) / MINUTE_MS);
  return minutes < 1 ? t("geo.live.justNow") : t("geo.live.minutesAgo", { n: minutes });
}

export function barText(
  shares: readonly LiveSessionShare[],
  me: Viewer,
  nameOf: NameOf,
  now: number,
): LiveBar {
  const active = activeShares(shares, now);
  const mineHere = active.find((share) => isMineHere(share, me));
  const theirs = active.filter(({ userId }) => userId !== me.userId);
  const others = theirs.length;

  if (mineHere) {
    const text =
      others === 0
        ? t("geo.live.bar.mine", { n: minutesLeft(mineHere, now) })
        : t("geo.live.bar.meAndOthers", { n: others });
    return { text, action: "stop", others };
  }

  // A share of the viewer here has returned above, so whatever active has beyond the others is the
  // viewer's from elsewhere.
  const isMineElsewhere = active.length > others;
  const [first] = theirs;
  if (!first) {
    return isMineElsewhere
      ? { text: t("geo.live.bar.otherDevice"), action: "none", others }
      : { text: "", action: "hidden", others };
  }

  const name = nameOf(first.userId);
  // With three others, the first is named and n is 2.
  const text =
    others === 1 ? t("geo.live.bar.one", { name }) : t("geo.live.bar.many", { name, n: others - 1 });
  return { text, action: isMineElsewhere ? "none" : "join", others };
}
