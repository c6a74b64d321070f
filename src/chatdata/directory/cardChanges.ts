import type { UserCard } from "../../wire/records";

// The directory keeps only a part of a card. A screen that shows all of one hears of its changes here.

const listeners = new Set<(card: UserCard) => void>();

export function onCardChanged(listener: (card: UserCard) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function emitCardChanged(card: UserCard): void {
  for (const listener of listeners) listener(card);
}
