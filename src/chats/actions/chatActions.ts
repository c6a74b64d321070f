/*
 * Turns a user's choice about one chat, such as muting, pinning or deleting it, into a server
 * request followed by a write to the local store. Most methods go through `showAnswer`, which is
 * given the chat, the name of the field at stake, the request and the write that uses its answer.
 * Deletion runs its request inside `leaveHere` instead, so the chat counts as left on this device
 * while the server is being asked. The API, the store, the limits and the clock come in as ports,
 * and the instance at the end binds them to the real ones.
 */
import { useChatStore } from "../../chatdata/chatData";
import { parseMuteUntil, parsePinnedAt } from "../../chatdata/model/serverTimes";
import { parseStreak } from "../../chatdata/model/streak";
import type { ChatMemoryState } from "../../chatdata/store/chatState";
import type { ChatWrites } from "../../chatdata/store/chatWrites";
import { type ChatApi, chatApi } from "../../engine/chatApi";
import { unlessAlreadyOut } from "../../engine/notParticipant";
import { updateRequired } from "../../foundation/errors/unknownVariant";
import { useLimitsStore } from "../../session/account/limitsStore";
import { serverClock } from "../../session/serverClock";
import type { ConversationType } from "../../wire/chat";
import { leaveHere } from "./leftHere";
import { type MuteOption, muteUntilFor } from "./mute";
import { showAnswer } from "./showAnswer";

export type ChatDeleteMode = "forMe" | "forBoth" | "group";

export type StreakRestoreResult = { kind: "restored" } | { kind: "paymentRequired" };

export interface ChatActionsPorts {
  api: ChatApi;
  /**
   * A function rather than a snapshot, since the store may change while a request is under way and
   * the write has to meet its present state.
   */
  memory(): ChatWrites & Pick<ChatMemoryState, "conversations">;
  refreshLimits(): Promise<void>;
  now?(): number;
}

/**
 * A group has a single mode whatever `mayDeleteForBoth` says. A chat of unknown type is handled
 * like a direct one, so `undefined` with `false` gives `["forMe"]`.
 */
export function chatDeleteModes(
  type: ConversationType | undefined,
  mayDeleteForBoth: boolean,
): ChatDeleteMode[] {
  if (type === "group") return ["group"];
  return mayDeleteForBoth ? ["forMe", "forBoth"] : ["forMe"];
}

export function revokesForAll(mode: ChatDeleteMode): boolean {
  return mode !== "forMe";
}

/** The server is asked first, and what it answers is stored: a refusal leaves this device as it was. */
export function createChatActions({ api, memory, refreshLimits, now = serverClock.now }: ChatActionsPorts) {
  return {
    /** `null` unmutes. */
    async setMute(conversationId: string, option: MuteOption | null): Promise<void> {
      // `null` passes through unchanged and is sent as such. Otherwise the end is counted from
      // `now()` and sent as ISO text in UTC.
      const until = option && new Date(muteUntilFor(option, now())).toISOString();
      await showAnswer(
        conversationId,
        "muteUntil",
        () => api.updateNotifySettings(conversationId, until),
        ({ data }) => memory().setMuteUntil(conversationId, parseMuteUntil(data.muteUntil)),
      );
    },

    async setPinned(conversationId: string, pinned: boolean): Promise<void> {
      await showAnswer(
        conversationId,
        "pinnedAt",
        () => api.toggleConversationPin(conversationId, pinned),
        ({ data }) => memory().setPinnedAt(conversationId, parsePinnedAt(data.pinnedAt)),
      );
    },

    async setStreakStyle(conversationId: string, style: string): Promise<void> {
      await showAnswer(
        conversationId,
        "streak",
        () => api.updateStreakStyle(conversationId, style),
        () => memory().setStreakStyle(conversationId, style),
      );
    },

    /** A retry, such as the one after the payment, passes the same `randomId`. */
    async restoreStreak(conversationId: string, randomId: string): Promise<StreakRestoreResult> {
      const { data } = await showAnswer(
        conversationId,
        "streak",
        () => api.restoreStreak(conversationId, randomId),
        (answer) => {
          // Becomes false for any other kind of answer, and then nothing is written.
          const streak = answer.data.type === "streakRestored" && parseStreak(answer.data.streak);
          return streak ? memory().setStreak(conversationId, streak) : undefined;
        },
      );
      // An ordinary result and not an error, so that the caller can go on to the payment and call
      // again.
      if (data.type === "streakRestorePaymentRequired") return { kind: "paymentRequired" };
      if (data.type !== "streakRestored") throw updateRequired(data, "chat.restoreStreak");
      // Reached only after a restoration. It is awaited, so a refresh that rejects makes the call
      // reject although the server has restored the streak.
      await refreshLimits();
      return { kind: "restored" };
    },

    async setStreakHidden(conversationId: string, hidden: boolean): Promise<void> {
      await showAnswer(
        conversationId,
        "streakHidden",
        () => api.toggleStreakHidden(conversationId, hidden),
        () => memory().setStreakHidden(conversationId, hidden),
      );
    },

    async deleteChat(conversationId: string, mode: ChatDeleteMode): Promise<void> {
      // Read before the request, so that it marks the last message known when the user chose to
      // delete, and not one that arrives while the server answers.
      const seenUpTo = memory().conversations[conversationId]?.lastMessageAt;
      // An error that `unlessAlreadyOut` does not absorb ends the method here: `leaveHere` takes
      // its mark back and the stored chat is not removed.
      await leaveHere(conversationId, () =>
        api.deleteConversation(conversationId, revokesForAll(mode)).catch(unlessAlreadyOut),
      );
      await memory().removeSeen(conversationId, seenUpTo);
    },

    /** On this device only. */
    clearHistory: (conversationId: string) => memory().clearHistory(conversationId),
  };
}

export const chatActions = createChatActions({
  api: chatApi,
  memory: useChatStore.getState,
  refreshLimits: () => useLimitsStore.getState().refresh(),
});
