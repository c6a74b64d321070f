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

interface DebtList {
  owner: string | null;
  ids: readonly string[];
  /** False after a failed read: the stored list may then hold more, and is not written over. */
  isWhole: boolean;
}

/** The storage key holds the ids of all that an account still owes. */
export function createDebts(key: AccountStorageKey, tell: (id: string) => Promise<unknown>): Debts {
  const inTurn = createSerialQueue();
  const retries = createRetries();
  const warnOfStorage = (error: unknown) => console.warn(`[account] ${key}: хранилище недоступно:`, error);
  let isStarted = false;
  /** What a full disk did not take is at least owed for as long as the app runs. */
  let held: DebtList | undefined;

  async function load(owner: string | null): Promise<DebtList> {
    const known = held?.owner === owner ? held : undefined;
    if (known?.isWhole) return known;
    const text = owner && (await getItem(accountStorageKeyFor(key, owner)).catch(warnOfStorage));
    const stored = parseJson(text || null);
    const ids = Array.isArray(stored) ? stored.filter((id) => typeof id === "string") : [];
    held = { owner, ids, isWhole: text !== undefined };
    return known ? save(held, [...ids, ...known.ids]) : held;
  }

  async function save(list: DebtList, ids: readonly string[]): Promise<DebtList> {
    held = { ...list, ids: [...new Set(ids)] };
    const { owner, isWhole } = held;
    if (owner && isWhole)
      await setItem(accountStorageKeyFor(key, owner), JSON.stringify(held.ids)).catch(warnOfStorage);
    return held;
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
    const list = await load(owner);
    const settled = await Promise.all(list.ids.map(isSettled));
    const rest = list.ids.filter((_, index) => !settled[index]);
    if (rest.length < list.ids.length) await save(list, rest);
    if (rest.length === 0 && list.isWhole) retries.forget(RETRY);
    else if (isStarted) retries.later(RETRY, payInTurn);
  }

  const payInTurn = () => bestEffort(inTurn(async () => pay(await ensureAccountScope())));

  return {
    async owe(ids) {
      const owner = await ensureAccountScope();
      await inTurn(async () => {
        const list = await load(owner);
        await save(list, [...list.ids, ...ids]);
        await pay(owner);
      });
    },

    async reconsider(work) {
      const owner = await ensureAccountScope();
      return inTurn(() =>
        work(async (id) => {
          const list = await load(owner);
          const rest = list.ids.filter((other) => other !== id);
          if (rest.length < list.ids.length) await save(list, rest);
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
