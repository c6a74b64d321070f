import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import { type PinnedMessage, parsePinnedMessage } from "../../chatdata/conversations/pinnedMessage";
import type { ChatApi } from "../../engine/chatApi";
import type { PinChange } from "../../engine/updates/ports";
import { withEntry } from "../../foundation/records";
import { currentStay } from "../../session/account/stay";
import type { MessageTarget, PinScope } from "../../wire/chat";
import { type KeyValueTable, pinCopies } from "./pinCopies";
import { applyPinChange } from "./pinRules";

export interface PinsByConversation {
  /** A conversation without an entry is not loaded; an empty list has nothing pinned. */
  pins: Record<string, PinnedMessage[]>;
}

export interface PinOperations {
  /** After a failure the conversation stays unloaded. */
  load(conversationId: string): Promise<void>;
  apply(conversationId: string, change: PinChange): void;
  setPinned(conversationId: string, target: MessageTarget, scope: PinScope, pinned: boolean): Promise<void>;
  /** One scope after the other; the first failure stops the rest. */
  changePins(
    conversationId: string,
    target: MessageTarget,
    scopes: readonly PinScope[],
    pinned: boolean,
  ): Promise<void>;
  /** Forgets the copies too, so that every list comes from the server anew. */
  invalidateAll(): Promise<void>;
}

interface Collaborators {
  get(): PinsByConversation;
  set(state: PinsByConversation): void;
  kv: KeyValueTable;
  api: Pick<ChatApi, "getPinnedMessages" | "updatePinnedMessage">;
}

interface RunningLoad {
  conversationId: string;
  /** The pins have changed since this load was requested, so its answer may lack the change. */
  isOutdated: boolean;
}

export function createPinnedMessages({ get, set, kv, api }: Collaborators): PinOperations {
  const copies = pinCopies(kv);
  const runningLoads = new Set<RunningLoad>();

  function store(conversationId: string, list: PinnedMessage[]): void {
    set({ pins: withEntry(get().pins, conversationId, list) });
  }

  async function fill(load: RunningLoad): Promise<void> {
    const { conversationId } = load;
    const stay = currentStay();
    const copy = await stay.within(copies.read(conversationId));
    if (copy && !load.isOutdated) {
      if (!get().pins[conversationId]) store(conversationId, copy);
      return;
    }

    let rows: unknown[];
    do {
      load.isOutdated = false;
      rows = (await stay.within(api.getPinnedMessages(conversationId))).data.pins;
    } while (load.isOutdated);

    const list = rows.map(parsePinnedMessage).filter((pin) => pin !== null);
    store(conversationId, list);
    await copies.write(conversationId, list);
  }

  function apply(conversationId: string, change: PinChange): void {
    for (const load of runningLoads) load.isOutdated ||= load.conversationId === conversationId;
    const loaded = get().pins[conversationId];
    if (!loaded) return void copies.drop(conversationId);
    const list = applyPinChange(loaded, change);
    store(conversationId, list);
    void copies.write(conversationId, list);
  }

  const setPinned: PinOperations["setPinned"] = async (conversationId, target, scope, pinned) => {
    const { senderId, msgId } = target;
    const before = get().pins[conversationId];
    const { data } = await api.updatePinnedMessage(conversationId, { senderId, msgId }, scope, pinned);
    // The update log brings the change too. Once the list has changed meanwhile, the answer may be the older news.
    if (get().pins[conversationId] !== before) return;
    const pin = parsePinnedMessage({ ...data, senderId, msgId, scope });
    apply(conversationId, { senderId, msgId, scope, pin });
  };

  return {
    apply,
    setPinned,

    async load(conversationId) {
      if (get().pins[conversationId] || draftPeerOf(conversationId)) return;
      const load = { conversationId, isOutdated: false };
      runningLoads.add(load);
      try {
        await fill(load);
      } finally {
        runningLoads.delete(load);
      }
    },

    async changePins(conversationId, target, scopes, pinned) {
      for (const scope of scopes) await setPinned(conversationId, target, scope, pinned);
    },

    async invalidateAll() {
      for (const load of runningLoads) load.isOutdated = true;
      // The copies are dropped before the store is emptied, so that a load which that triggers cannot find an
      // old copy.
      const dropped = copies.dropAll();
      set({ pins: {} });
      await dropped;
    },
  };
}
