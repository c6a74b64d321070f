import { now } from "../../platform/clock";
import { createSerialQueue, type SerialQueue } from "../../platform/serialQueue";
import { currentStay, perStay } from "../account/stay";

/** A call, a shared position and a forwarded file are no settings that a later one replaces. */
const WAITS_FOR_NOTHING = /phone\.|liveLocation\.|forwardMedia/;

/** On a bad line, each earlier change takes half a minute. A phone that slept would undo what others have changed since. */
const MAX_WAIT_MS = 120_000;

type Named = Partial<Record<"conversationId" | "id" | "deviceId", unknown>>;

const queues = perStay(() => new Map<string, SerialQueue>());

/** The chat, person or device that the input names, or else the setting that the method changes. */
function thingOf(path: string, { conversationId, id, deviceId }: Named): string {
  const named = conversationId ?? id ?? deviceId;
  // A person may come as a list of one.
  if (named) return JSON.stringify([named].flat());
  return path.replace(/(update|delete)ProfilePhoto/, "profilePhoto");
}

/**
 * Makes a change once the earlier ones of the same chat, person, device or setting have ended, because their repeat would
 * undo it. The client's time limit ends each of them. What still waits at the sign-out is dropped, and what has waited too
 * long fails.
 */
export function afterEarlierChanges<Answer>(
  path: string,
  input: object = {},
  change: () => Promise<Answer>,
): Promise<Answer> {
  if (WAITS_FOR_NOTHING.test(path)) return change();
  const stay = currentStay();
  const thing = thingOf(path, input);
  const queue = queues().get(thing) ?? createSerialQueue();
  queues().set(thing, queue);
  const madeAt = now();

  async function changeInTurn(): Promise<Answer> {
    if (now() - madeAt > MAX_WAIT_MS) throw new Error("The change has waited too long for an earlier one.");
    return change();
  }
  return queue(() => stay.within(changeInTurn));
}
