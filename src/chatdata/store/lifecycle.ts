import { onlyLatest } from "../../foundation/async/onlyLatest";
import { quietly } from "../../foundation/async/quietly";
import { storageAdviceFor } from "../../foundation/errors/storageFailure";
import { currentStay } from "../../session/account/stay";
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
  const beginRead = onlyLatest();
  let listRead: Promise<void> | undefined;

  function dropWhatWasRead() {
    beginRead();
    listRead = undefined;
    ledger.invalidateAllWindows();
    retries.forgetAll();
  }

  async function readList() {
    const isLatest = beginRead();
    try {
      // The list is put into the store within the writer's step, so that no later commit is applied before it.
      await writer.enqueue("hydrate", async (db) => {
        const rows = await db.getConversations();
        const everListed = get().everListed || (await db.getKv(LISTED_KEY)) !== null;
        if (isLatest()) {
          const conversations = Object.fromEntries(rows.map((row) => [row.id, row]));
          set({ conversations, everListed, hydrated: true, storageAdvice: undefined });
        } else {
          console.warn("[chat] hydrate: сессия сменилась, пока читали — снимок отброшен");
        }
      });
    } catch (error) {
      console.warn("[chat] hydrate индекса чатов не удался:", error);
      if (isLatest()) {
        listRead = undefined;
        const storageAdvice = storageAdviceFor(error);
        if (storageAdvice) set({ storageAdvice });
        retries.later("list", () => void hydrate());
      }
    }
    hooks.afterHydrate?.();
  }

  async function hydrate() {
    // What is read after a sign-out would pass for the list of whoever signs in next.
    if (get().hydrated || currentStay().isOver) return;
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
      dropWhatWasRead();
      // The conversations stay until they are replaced: without its own, an envelope would be taken for a stranger's.
      const { conversations } = get();
      set({ ...emptyHistory(), conversations, mediaPatches: {}, hydrated: false });
      await overtaken;
      await hydrate();
    },

    async clear({ keepDisk = false } = {}) {
      dropWhatWasRead();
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
