import { withEntry, without } from "../../../foundation/records";
import { setTimer } from "../../../platform/clock";
import { create } from "../../../platform/store";

/** A key often arrives right behind its message; for this long a fresh placeholder is not shown. */
export const PLACEHOLDER_GRACE_MS = 4000;

interface PlaceholderGraceState {
  /** By server id: the placeholders that the thread leaves out. */
  messages: Record<string, true>;
  /** The conversations whose newest message is such a placeholder. */
  conversations: Record<string, true>;
  hold(conversationId: string, serverId: string, latest: boolean): void;
  release(conversationId: string, serverId: string): void;
  clear(): void;
}

export const usePlaceholderGraceStore = create<PlaceholderGraceState>()((set, get) => {
  const timers = new Map<string, () => void>();

  return {
    messages: {},
    conversations: {},

    hold(conversationId, serverId, latest) {
      const { messages, conversations, release } = get();
      set({
        messages: withEntry(messages, serverId, true),
        conversations: latest ? withEntry(conversations, conversationId, true) : conversations,
      });
      timers.get(serverId)?.();
      timers.set(
        serverId,
        setTimer(() => release(conversationId, serverId), PLACEHOLDER_GRACE_MS),
      );
    },

    release(conversationId, serverId) {
      timers.get(serverId)?.();
      timers.delete(serverId);
      const { messages, conversations } = get();
      if (!messages[serverId] && !conversations[conversationId]) return;
      set({ messages: without(messages, serverId), conversations: without(conversations, conversationId) });
    },

    clear() {
      for (const cancel of timers.values()) cancel();
      timers.clear();
      set({ messages: {}, conversations: {} });
    },
  };
});
