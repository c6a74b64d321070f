import { toPlatformError } from "../errors";

/** Values by key that survive a restart. Every call is one transaction, and they run in call order. */
export interface RecordStore<T> {
  get(keys: readonly string[]): Promise<(T | undefined)[]>;
  set(pairs: readonly (readonly [string, T])[]): Promise<void>;
  remove(keys: readonly string[]): Promise<void>;
  keys(): Promise<string[]>;
}

const TABLE = "records";

export function indexedDbStore<T>(name: string): RecordStore<T> {
  let connection: Promise<IDBDatabase> | undefined;

  function connect(): Promise<IDBDatabase> {
    const forget = () => {
      connection = undefined;
    };
    connection ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(name);
      request.onupgradeneeded = () => request.result.createObjectStore(TABLE);
      request.onsuccess = () => {
        request.result.onclose = forget;
        resolve(request.result);
      };
      request.onerror = () => {
        forget();
        reject(request.error);
      };
    });
    return connection;
  }

  async function transact<R>(mode: IDBTransactionMode, ask: (table: IDBObjectStore) => IDBRequest<R>[]) {
    try {
      // Ratchet states are kept here: a write that was reported must survive a loss of power.
      const transaction = (await connect()).transaction(TABLE, mode, { durability: "strict" });
      const requests = await askWhole(transaction, ask);
      return requests.map((request) => request.result);
    } catch (error) {
      throw toPlatformError(error, "STORAGE");
    }
  }

  return {
    get: (keys) => transact<T | undefined>("readonly", (table) => keys.map((key) => table.get(key))),
    async set(pairs) {
      await transact("readwrite", (table) => pairs.map(([key, value]) => table.put(value, key)));
    },
    async remove(keys) {
      await transact("readwrite", (table) => keys.map((key) => table.delete(key)));
    },
    async keys() {
      const [keys = []] = await transact("readonly", (table) => [table.getAllKeys()]);
      return keys.map(String);
    },
  };
}

function askWhole<R>(transaction: IDBTransaction, ask: (table: IDBObjectStore) => R): Promise<R> {
  return new Promise((resolve, reject) => {
    try {
      const requests = ask(transaction.objectStore(TABLE));
      transaction.oncomplete = () => resolve(requests);
      transaction.onabort = () => reject(transaction.error);
      // Left to itself, the browser would commit only after the page has heard of every request.
      transaction.commit();
    } catch (error) {
      // A request that throws leaves the transaction running, and those before it would be committed.
      transaction.abort();
      reject(error);
    }
  });
}
