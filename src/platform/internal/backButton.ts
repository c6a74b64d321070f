import type { Subscription } from "./listeners";
import { isNode } from "./runtime";

/** A press of "back" is offered to these ranks in this order; within one rank the newest listener comes first. */
const RANKS = ["dialog", "modal", "listener", "navigator"] as const;

export type BackRank = (typeof RANKS)[number];
/** Answers true when it has used the press up. */
export type BackListener = () => boolean | null | undefined;

/** Marks the history entry that the app stands on, so that the browser's back button has one to leave. */
const GUARD = "backGuard";

let claims: { rank: BackRank; listener: BackListener }[] = [];

export function claimBack(rank: BackRank, listener: BackListener): Subscription {
  const claim = { rank, listener };
  claims = [claim, ...claims];
  listenToPage();
  return {
    remove() {
      claims = claims.filter((other) => other !== claim);
    },
  };
}

export function pressBack(): boolean {
  return RANKS.some((rank) => claims.some((claim) => claim.rank === rank && claim.listener()));
}

// Adding the same listener again does nothing.
function listenToPage(): void {
  if (typeof window === "undefined") return;
  window.addEventListener("keydown", onKeyDown, { capture: true });
  if (isNode) return;
  window.addEventListener("popstate", onHistoryMove);
  // Browsers skip the entries that a page adds before the user has touched it.
  window.addEventListener("pointerup", standOnGuard, { capture: true });
  window.addEventListener("keyup", standOnGuard, { capture: true });
}

function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.isComposing) return;
  // Otherwise the toolkit's Modal and the browser's <dialog> would each close by themselves as well.
  event.preventDefault();
  if (!event.repeat) pressBack();
}

function standOnGuard(): void {
  if (history.state !== GUARD) history.pushState(GUARD, "");
}

function onHistoryMove(): void {
  if (history.state === GUARD) return;
  // Stepping forward, unlike a new entry, needs no touch between two presses.
  if (pressBack()) history.forward();
  else history.back();
}
