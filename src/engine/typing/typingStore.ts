import type { Stop } from "../../foundation/async/stop";
import { now, setTimer } from "../../platform/clock";
import { create } from "../../platform/store";
import type { RealtimeEventOf } from "../realtime/eventBus";
import { EXPIRE_MS, type OngoingAction } from "./typingRules";

interface TypingActivity {
  conversationId: string;
  userId: string;
  action: OngoingAction;
  /** When it arrived. */
  at: number;
}

interface TypingState {
  /** The conversation on screen; what happens in others is dropped. */
  watched: string | null;
  activity: TypingActivity | null;
  setWatched(conversationId: string | null): void;
  /** The returned function does nothing once another screen watches, even if it is the same conversation. */
  watch(conversationId: string): Stop;
  receive(event: RealtimeEventOf<"userTyping">, myUserId: string): void;
  /** A message of that user has arrived, so they are done with it. */
  clearFrom(conversationId: string, userId: string): void;
  reset(): void;
}

export const useTypingStore = create<TypingState>()((set, get) => {
  let cancelExpiry: Stop | undefined;
  let latestWatch: object | undefined;

  function show(activity: TypingActivity | null) {
    cancelExpiry?.();
    cancelExpiry = activity ? setTimer(() => show(null), EXPIRE_MS) : undefined;
    if (activity !== get().activity) set({ activity });
  }

  return {
    watched: null,
    activity: null,

    setWatched(watched) {
      show(null);
      set({ watched });
    },

    watch(conversationId) {
      const watch = {};
      latestWatch = watch;
      get().setWatched(conversationId);
      return () => {
        if (latestWatch === watch) get().setWatched(null);
      };
    },

    receive({ conversationId, userId, action }, myUserId) {
      if (conversationId !== get().watched || userId === myUserId) return;
      show(action === "cancel" ? null : { conversationId, userId, action, at: now() });
    },

    clearFrom(conversationId, userId) {
      const { activity } = get();
      if (activity?.conversationId === conversationId && activity.userId === userId) show(null);
    },

    reset: () => get().setWatched(null),
  };
});
