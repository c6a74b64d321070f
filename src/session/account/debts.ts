import { bestEffort } from "../../foundation/async/bestEffort";
import { quietly } from "../../foundation/async/quietly";
import { createRetries } from "../../foundation/async/retries";
import type { Stop } from "../../foundation/async/stop";
import { isRefusal } from "../../foundation/errors/errorBody";
import type { Kept } from "../../foundation/keepValue";
import { createSerialQueue } from "../../platform/serialQueue";
import type { AccountStorageKey } from "./accountScope";
import { accountItem, keepForAccount } from "./keepForAccount";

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

type Ids = readonly string[];

const parseIds = (stored: unknown): Ids =>
  Array.isArray(stored) ? stored.filter((id) => typeof id === "string") : [];

const without = (settled: Ids) => (ids: Ids) => ids.filter((id) => !settled.includes(id));

/** The storage key holds the ids of all that an account still owes. */
export function createDebts(key: AccountStorageKey, tell: (id: string) => Promise<unknown>): Debts {
  // What a full disk does not take is at least owed for as long as the app runs.
  const owedInStay = keepForAccount<Ids>(accountItem(key), parseIds);
  const inTurn = createSerialQueue();
  const retries = createRetries();
  let isStarted = false;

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

  async function pay(owed: Kept<Ids>): Promise<void> {
    // The server listens to the account itself, and to no other.
    if (owed !== owedInStay()) return;
    const stored = await quietly(owed.read());
    const ids = owed.known;
    const answers = await Promise.all(ids.map(isSettled));
    const settled = ids.filter((_, index) => answers[index]);
    if (settled.length > 0) await quietly(owed.change(without(settled)));
    if (stored && settled.length === ids.length) retries.forget(RETRY);
    else if (isStarted) retries.later(RETRY, payInTurn);
  }

  const payInTurn = () => bestEffort(inTurn(() => pay(owedInStay())));

  return {
    async owe(ids) {
      const owed = owedInStay();
      await inTurn(async () => {
        await quietly(owed.change((known) => [...new Set([...known, ...ids])]));
        await pay(owed);
      });
    },

    reconsider(work) {
      const owed = owedInStay();
      return inTurn(() => work((id) => quietly(owed.change(without([id])))));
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
