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
  /** Never fails. Completes when the server has answered, or could not be reached. */
  owe(ids: readonly string[]): Promise<void>;
  /** Nothing is told while the work runs, and it can take back what has not been told yet. */
  reconsider<T>(work: (takeBack: (id: string) => Promise<void>) => Promise<T>): Promise<T>;
  /** Tells what an earlier run has left, and goes on until the returned function is called. */
  start(): Stop;
}

/** The storage key holds the ids of all that an account still owes. */
export function createDebts(key: AccountStorageKey, tell: (id: string) => Promise<unknown>): Debts {
  const inTurn = createSerialQueue();
  const retries = createRetries();
  const warnOfStorage = (error: unknown) => console.warn(`[account] ${key}: хранилище недоступно:`, error);
  let isStarted = false;
  /** What a full disk did not take is at least owed for as long as the app runs. */
  let held: { owner: string | null; ids: readonly string[] } | undefined;

  async function load(owner: string | null): Promise<readonly string[]> {
    if (held?.owner === owner) return held.ids;
    const text = owner && (await getItem(accountStorageKeyFor(key, owner)).catch(warnOfStorage));
    const stored = parseJson(text || null);
    held = { owner, ids: Array.isArray(stored) ? stored.filter((id) => typeof id === "string") : [] };
    return held.ids;
  }

  async function save(owner: string | null, ids: readonly string[]): Promise<void> {
    held = { owner, ids };
    if (!owner) return;
    await setItem(accountStorageKeyFor(key, owner), JSON.stringify(ids)).catch(warnOfStorage);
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

  async function pay(owner: string | null): Promise<void> {
    // The server listens to the account itself, and to no other.
    if (owner !== (await ensureAccountScope())) return;
    const ids = await load(owner);
    const settled = await Promise.all(ids.map(isSettled));
    const rest = ids.filter((_, index) => !settled[index]);
    if (rest.length < ids.length) await save(owner, rest);
    if (rest.length === 0) retries.forget(RETRY);
    else if (isStarted) retries.later(RETRY, payInTurn);
  }

  const payInTurn = () => bestEffort(inTurn(async () => pay(await ensureAccountScope())));

  return {
    async owe(ids) {
      const owner = await ensureAccountScope();
      await inTurn(async () => {
        await save(owner, [...new Set([...(await load(owner)), ...ids])]);
        await pay(owner);
      });
    },

    async reconsider(work) {
      const owner = await ensureAccountScope();
      return inTurn(() =>
        work(async (id) => {
          const ids = await load(owner);
          if (ids.includes(id))
            await save(
              owner,
              ids.filter((other) => other !== id),
            );
        }),
      );
    },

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
