import { useConnectionStore } from "../../chatdata/connection/connectionStore";
import { getKv, setKv } from "../../chatdata/db/forwarded";
import { bestEffort, type Stop } from "../../foundation/async/bestEffort";
import { isRecord, parseJson } from "../../foundation/json";
import { without } from "../../foundation/records";
import { now } from "../../platform/clock";
import { uuid } from "../../platform/random";
import { createSerialQueue } from "../../platform/serialQueue";
import { liveLocationApi } from "./liveLocationApi";
import type { LiveShare } from "./ownShares";

// A server that has not heard of a stop goes on showing the share until its time is over. So every stop is noted
// before it is sent, and is sent again at each connection until the server has answered.

const STORAGE_NAME = "liveOwedStops";

/** These are the times at which the shares end by themselves, by session id. */
type OwedStops = Record<string, number>;

const inTurn = createSerialQueue();

async function load(): Promise<OwedStops> {
  const stored = parseJson(await getKv(STORAGE_NAME).catch(() => null));
  const entries = Object.entries(isRecord(stored) ? stored : {});
  return Object.fromEntries(
    entries.filter((entry): entry is [string, number] => typeof entry[1] === "number" && entry[1] > now()),
  );
}

const save = (owed: OwedStops) =>
  setKv(STORAGE_NAME, JSON.stringify(owed)).catch((error) =>
    console.warn("[live] неотправленные остановки не сохранены:", error),
  );

async function send(owed: OwedStops): Promise<void> {
  let rest = owed;
  await Promise.all(
    Object.keys(owed).map(async (sessionId) => {
      try {
        await liveLocationApi.stop(sessionId);
        rest = without(rest, sessionId);
      } catch (error) {
        console.warn("[live] stop не удался:", error);
      }
    }),
  );
  if (rest !== owed) await save(rest);
}

/** Never fails. */
export function stopOnServer(shares: readonly LiveShare[]): Promise<void> {
  return inTurn(async () => {
    const owed = { ...(await load()) };
    for (const { sessionId, until } of shares) owed[sessionId] = until;
    await save(owed);
    await send(owed);
  });
}

/** A device can join the very session whose stop is still owed, and that stop would then end the new share. */
export function shareOnServer(conversationId: string, periodMinutes: number) {
  return inTurn(async () => {
    const answer = await liveLocationApi.share(conversationId, periodMinutes, uuid());
    const owed = await load();
    if (owed[answer.sessionId]) await save(without(owed, answer.sessionId));
    return answer;
  });
}

export function startSendingOwedStops(): Stop {
  const sendOwed = () => bestEffort(inTurn(async () => send(await load())));
  sendOwed();
  return useConnectionStore.subscribe(({ channels }, before) => {
    if (channels !== before.channels && Object.values(channels).includes("online")) sendOwed();
  });
}
