import { bestEffort, type Stop } from "../../foundation/async/bestEffort";
import { createRetries } from "../../foundation/async/retries";
import { isRefusal } from "../../foundation/errors/errorBody";
import { parseJson } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { createSerialQueue } from "../../platform/serialQueue";
import { type AccountStorageKey, accountStorageKeyFor, ensureAccountScope } from "./accountScope";

// Some things the server must hear whatever happens, such as the end of a live location. Each is noted before it is
// told, and told until the server has answered, after a restart too.

const RETRY = "debts";

export interface Debts {
  /** Never fails. Completes when the server has answered, or cannot be reached. */
  owe(ids: readonly string[]): Promise<void>;
  /** Nothing is told while the work runs, and it can take back what has not been told yet. */
  reconsider<T>(work: (takeBack: (id: string) => Promise<void>) => Promise<T>): Promise<T>;
  /** Tells what an earlier run has left, and goes on until the returned function is called. */
  start(): Stop;
}

/** The storage key holds the ids of all that the active account still owes. */
export function createDebts(key: AccountStorageKey, tell: (id: string) => Promise<unknown>): Debts {
  const inTurn = createSerialQueue();
  const retries = createRetries();
  let isStarted = false;
  /** What a full disk did not take is at least owed for as long as the app runs. */
  let held: { owner: string | null; ids: readonly string[] } | undefined;

  async function load() {
    const owner = await ensureAccountScope();
    if (held?.owner === owner) return held;
    const stored = owner ? parseJson(await getItem(accountStorageKeyFor(key, owner))) : [];
    held = { owner, ids: Array.isArray(stored) ? stored.filter((id) => typeof id === "string") : [] };
    return held;
  }

  async function save(owner: string | null, ids: readonly string[]): Promise<void> {
    held = { owner, ids };
    if (!owner) return;
    await setItem(accountStorageKeyFor(key, owner), JSON.stringify(ids)).catch((error) =>
      console.warn(`[account] ${key} не записан:`, error),
    );
  }

  /** A refusal settles a debt too: the server will not hear of it any more, as of a share that has long ended. */
  async function isSettled(id: string): Promise<boolean> {
    try {
      await tell(id);
      return true;
    } catch (error) {
      console.warn(`[account] ${key}: сервер не услышал:`, error);
      return isRefusal(error);
    }
  }

  async function pay(): Promise<void> {
    const { owner, ids } = await load();
    const settled = await Promise.all(ids.map(isSettled));
    const rest = ids.filter((_, index) => !settled[index]);
    if (rest.length < ids.length) await save(owner, rest);
    if (rest.length === 0) retries.forget(RETRY);
    else if (isStarted) retries.later(RETRY, payInTurn);
  }

  const payInTurn = () => bestEffort(inTurn(pay));

  return {
    owe: (ids) =>
      inTurn(async () => {
        const { owner, ids: before } = await load();
        await save(owner, [...new Set([...before, ...ids])]);
        await pay();
      }),

    reconsider: (work) =>
      inTurn(() =>
        work(async (id) => {
          const { owner, ids } = await load();
          if (ids.includes(id))
            await save(
              owner,
              ids.filter((other) => other !== id),
            );
        }),
      ),

    start() {
      isStarted = true;
      payInTurn();
      return () => {
        isStarted = false;
        retries.forgetAll();
      };
    },
  };
}
