import { BACK_EVENT, isInOutline } from "./desk/outline";
import type { Subscription } from "./listeners";
import { answerHistoryMove, raiseGuardOnTouch } from "./page/backGuard";
import { isNode } from "./runtime";

/** A press of "back" is offered to these ranks in this order; within one rank the newest listener comes first. */
const RANKS = ["dialog", "modal", "listener", "escape", "navigator"] as const;

export type BackRank = (typeof RANKS)[number];
/** Answers true when it has used the press up. */
export type BackListener = () => boolean | null | undefined;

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

export function pressBack(by: "button" | "escape" = "button"): boolean {
  const ranks = RANKS.filter((rank) => rank !== "escape" || by === "escape");
  return ranks.some((rank) => claims.some((claim) => claim.rank === rank && claim.listener()));
}

// Adding the same listener again does nothing.
function listenToPage(): void {
  if (typeof window === "undefined") return;
  window.addEventListener("keydown", onKeyDown, { capture: true });
  if (isNode) return;
  if (isInOutline) {
    window.addEventListener(BACK_EVENT, onDeskBack);
  } else {
    window.addEventListener("popstate", onHistoryMove);
    raiseGuardOnTouch(window);
  }
}

function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.isComposing) return;
  // Otherwise the toolkit's Modal and the browser's <dialog> would each close by themselves as well.
  event.preventDefault();
  if (!event.repeat) pressBack("escape");
}

function onHistoryMove(): void {
  answerHistoryMove(pressBack);
}

function onDeskBack(event: Event): void {
  if (pressBack()) event.preventDefault();
}
