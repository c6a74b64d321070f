// Every message comes twice, by the hub and by a push, in either order. Only the push can announce it, and does so
// unless the user was looking at the screens when the hub brought it. What comes first waits here for the other.

import type { IncomingResult } from "../../engine/chatEngine";
import { areScreensInSight } from "../../foundation/inSight";
import type { PushPayload } from "./payload";

/**
 * Some never get their other half, such as the messages of the user's own other devices. The limit is more than a
 * contact may send in an hour, whose flood would otherwise push out a friend's message.
 */
const MAX_WAITING = 5000;

/** By message id, what the hub has brought; undefined when the user was looking at the screens. */
const brought = new Map<string, IncomingResult | undefined>();
/** By message id, the pushes that came on screen before the hub had brought their message. */
const leftToHub = new Map<string, PushPayload>();

function keep<Half>(halves: Map<string, Half>, messageId: string, half: Half): void {
  halves.set(messageId, half);
  const [oldest] = halves.keys();
  if (oldest !== undefined && halves.size > MAX_WAITING) halves.delete(oldest);
}

export function noteBroughtByHub(messageId: string, result: IncomingResult): void {
  if (leftToHub.delete(messageId) || result.kind === "duplicate") return;
  if (areScreensInSight()) keep(brought, messageId, undefined);
  // Edits, deletions and keys are not announced, and a flood of them would push out a friend's message.
  else if (result.kind !== "command" && result.kind !== "skipped") keep(brought, messageId, result);
}

/** Gives what is still to be announced of a message that the hub has brought. */
export function takeBroughtByHub(messageId: string): IncomingResult | undefined {
  const result = brought.get(messageId);
  brought.delete(messageId);
  return result;
}

export function leaveToHub(messageId: string, push: PushPayload): void {
  if (!brought.delete(messageId)) keep(leftToHub, messageId, push);
}

/** The user has left before the hub has brought these. */
export function takeLeftToHub(): PushPayload[] {
  const pushes = [...leftToHub.values()];
  leftToHub.clear();
  return pushes;
}
