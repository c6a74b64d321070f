import { quietly } from "../../foundation/async/quietly";
import { emptyChatMemoryState, emptyHistory } from "./chatState";
import type { MemoryContext } from "./memoryContext";

const LISTED_KEY = "serverListTakenIn";

export interface LifecycleActions {
  /** Reads the conversation list, once. Also completes when the read has failed, and will be repeated. */
  hydrate(): Promise<void>;
  noteListed(): void;
  /** Starts over after the database was replaced underneath. */
  rehydrate(): Promise<void>;
  /** Empties the store at sign-out, and the database too unless it is to be kept. */
  clear(options?: { keepDisk?: boolean }): Promise<void>;
}

export function createLifecycle({
  get,
  set,
  writer,
  ledger,
  retries,
  hooks,
}: MemoryContext): LifecycleActions {
  let generation = 0;
  let listRead: Promise<void> | undefined;

  function startGeneration() {
    generation += 1;
    listRead = undefined;
    ledger.invalidateAllWindows();
    retries.forgetAll();
  }

  async function readList() {
    const startedIn = generation;
    try {
      // The list is put into the store within the writer's step, so that no later commit is applied before it.
      await writer.enqueue("hydrate", async (db) => {
        const rows = await db.getConversations();
        const everListed = get().everListed || (await db.getKv(LISTED_KEY)) !== null;
        if (generation === startedIn) {
          const conversations = Object.fromEntries(rows.map((row) => [row.id, row]));
          set({ conversations, everListed, hydrated: true });
        } else {
          console.warn("[chat] hydrate: сессия сменилась, пока читали — снимок отброшен");
        }
      });
    } catch (error) {
      console.warn("[chat] hydrate индекса чатов не удался:", error);
      if (generation === startedIn) {
        listRead = undefined;
        retries.later("list", () => void hydrate());
      }
    }
    hooks.afterHydrate?.();
  }

  async function hydrate() {
    if (get().hydrated) return;
    listRead ??= readList();
    return listRead;
  }

  return {
    hydrate,

    noteListed() {
      if (get().everListed) return;
      set({ everListed: true });
      void quietly(writer.enqueue("noteListed", (db) => db.setKv(LISTED_KEY, "1")));
    },

    async rehydrate() {
      const overtaken = listRead;
      startGeneration();
      set({ ...emptyHistory(), mediaPatches: {}, hydrated: false });
      await overtaken;
      await hydrate();
    },

    async clear({ keepDisk = false } = {}) {
      startGeneration();
      set(emptyChatMemoryState());
      hooks.cleared?.();
      if (!keepDisk) void quietly(writer.enqueue("wipe", (db) => db.wipeChatDb()));
      await writer.idle();
      // Writes that were queued before the sign-out may have put data of the old account back into the store.
      if (get().hydrated) return;
      ledger.invalidateAllWindows();
      set({ ...emptyHistory(), pendingIncoming: {} });
    },
  };
}
