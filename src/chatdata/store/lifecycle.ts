import { onlyLatest } from "../../foundation/async/onlyLatest";
import { quietly } from "../../foundation/async/quietly";
import { currentStay } from "../../session/account/stay";
import { emptyChatMemoryState, emptyHistory } from "./chatState";
import type { MemoryContext } from "./memoryContext";

export interface LifecycleActions {
  /** Reads the conversation list, once. */
  hydrate(): Promise<void>;
  /** Starts over after the database was replaced underneath. */
  rehydrate(): Promise<void>;
  /** Empties the store at sign-out, and the database too unless it is to be kept. */
  clear(options?: { keepDisk?: boolean }): Promise<void>;
}

export function createLifecycle({ get, set, writer, ledger, hooks }: MemoryContext): LifecycleActions {
  const beginRead = onlyLatest();
  let listRead: Promise<void> | undefined;

  function dropWhatWasRead() {
    beginRead();
    listRead = undefined;
    ledger.invalidateAllWindows();
  }

  async function readList() {
    const isLatest = beginRead();
    try {
      // The list is put into the store within the writer's step, so that no later commit is applied before it.
      await writer.enqueue("hydrate", async (db) => {
        const rows = await db.getConversations();
        if (isLatest()) {
          set({ conversations: Object.fromEntries(rows.map((row) => [row.id, row])), hydrated: true });
        } else {
          console.warn("[chat] hydrate: сессия сменилась, пока читали — снимок отброшен");
        }
      });
    } catch (error) {
      console.warn("[chat] hydrate индекса чатов не удался, список сброшен:", error);
      if (isLatest()) set({ conversations: {}, hydrated: true });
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

    async rehydrate() {
      const overtaken = listRead;
      dropWhatWasRead();
      set({ ...emptyHistory(), mediaPatches: {}, hydrated: false });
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
