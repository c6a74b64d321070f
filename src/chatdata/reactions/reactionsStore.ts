import { createRetries } from "../../foundation/async/retries";
import { without } from "../../foundation/records";
import { create } from "../../platform/store";
import type { ChatDb } from "../db/chatDb";
import type { ReactionRow } from "../model/reaction";
import type { ChatWriter } from "../writer/chatWriter";
import { reactionRowKey } from "./reactionRules";

/** The rows of each message by `reactionKey`: one for each reactor, none that was withdrawn. */
export type ConversationReactions = Record<string, ReactionRow[]>;

export interface ReactionsState {
  /** A conversation that is missing has not been loaded, or was forgotten since. */
  byConv: Record<string, ConversationReactions>;
  load(conversationId: string): Promise<void>;
  apply(row: ReactionRow, force?: boolean): Promise<void>;
  /** Takes in a row that the writer has committed. */
  applyMemory(row: ReactionRow, force?: boolean): void;
  forget(conversationId: string): void;
  clear(): void;
}

interface ReactionsDeps {
  reads: Pick<ChatDb, "getReactions">;
  writer: Pick<ChatWriter, "applyReaction">;
}

interface Commit {
  row: ReactionRow;
  force: boolean;
}

interface Load {
  done: Promise<void>;
  /** These were committed while the read was under way, so the read may or may not contain them. */
  missed: Commit[];
}

export function createReactionsStore({ reads, writer }: ReactionsDeps) {
  const loads = new Map<string, Load>();
  const retries = createRetries();

  return create<ReactionsState>()((set, get) => {
    function store(conversationId: string, reactions: ConversationReactions) {
      const { byConv } = get();
      if (byConv[conversationId] !== reactions) set({ byConv: { ...byConv, [conversationId]: reactions } });
    }

    async function read(conversationId: string, missed: Commit[]) {
      const rows = await reads.getReactions(conversationId).catch((error) => {
        console.warn("[reactions] чтение не удалось:", error);
        return undefined;
      });
      // The conversation was forgotten during the read, so the rows belong to a history or an account that is
      // gone.
      if (loads.get(conversationId)?.missed !== missed) return;
      loads.delete(conversationId);
      if (!rows) return retries.later(conversationId, () => void get().load(conversationId));
      retries.forget(conversationId);
      store(conversationId, missed.reduce(withCommit, groupByMessage(rows)));
    }

    return {
      byConv: {},

      async load(conversationId) {
        if (get().byConv[conversationId]) return;
        const running = loads.get(conversationId);
        if (running) return running.done;
        const missed: Commit[] = [];
        const done = read(conversationId, missed);
        loads.set(conversationId, { done, missed });
        return done;
      },

      apply: (row, force = false) => writer.applyReaction(row, { force }),

      applyMemory(row, force = false) {
        const loaded = get().byConv[row.conversationId];
        if (loaded) store(row.conversationId, withCommit(loaded, { row, force }));
        else loads.get(row.conversationId)?.missed.push({ row, force });
      },

      forget(conversationId) {
        loads.delete(conversationId);
        retries.forget(conversationId);
        set({ byConv: without(get().byConv, conversationId) });
      },

      clear() {
        loads.clear();
        retries.forgetAll();
        set({ byConv: {} });
      },
    };
  });
}

function groupByMessage(rows: readonly ReactionRow[]): ConversationReactions {
  const grouped: ConversationReactions = {};
  for (const row of rows) {
    const key = reactionRowKey(row);
    grouped[key] = [...(grouped[key] ?? []), row];
  }
  return grouped;
}

/** The database's own rule: a reactor's older row never replaces a newer one unless it is forced. */
function withCommit(reactions: ConversationReactions, { row, force }: Commit): ConversationReactions {
  const key = reactionRowKey(row);
  const rows = reactions[key] ?? [];
  const held = rows.find(({ reactorId }) => reactorId === row.reactorId);
  if (held && !force && held.reactedAt > row.reactedAt) return reactions;
  const withdrawn = row.emoji.length === 0;
  if (withdrawn && !held) return reactions;
  const others = rows.filter((other) => other !== held);
  return { ...reactions, [key]: withdrawn ? others : [...others, row] };
}
