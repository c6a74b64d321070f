import { useChatStore } from "../../chatdata/chatData";
import type { Update } from "../../wire/updates";
import { type AccountEffects, flushAccountEffects, newAccountEffects } from "./account/accountEffects";
import { routeUpdate } from "./account/routeUpdate";
import type { UpdatesApplier } from "./batchRunner";
import { applyChatUpdate, isChatUpdate } from "./chats/applyChatUpdate";
import { type ChatEffects, flushChatEffects, newChatEffects } from "./chats/chatEffects";
import type { ChatUpdateContext } from "./chats/context";

export type UpdateEffects = AccountEffects & ChatEffects;

export function createUpdatesApplier(context: ChatUpdateContext): UpdatesApplier<UpdateEffects> {
  return {
    begin: () => ({ ...newAccountEffects(), ...newChatEffects() }),
    users: context.rememberUsers,

    async apply(update, effects, place) {
      if (!isChatUpdate(update)) return routeUpdate(update, effects);
      // The first catch-up can outrun the chat list, from which names and direct conversations are read.
      await useChatStore.getState().hydrate();
      return applyChatUpdate(update, effects, context, lineIdOf(update, place));
    },

    async flush(effects) {
      await flushAccountEffects(effects);
      await flushChatEffects(effects, context);
    },
  };
}

/**
 * The line that tells of an update has the same id on all of the account's devices, whose histories may meet. Without a
 * date, only its place in the log tells an update from another that says the same.
 */
function lineIdOf(update: Update, place: string): string {
  switch (update.type) {
    case "updateChatParticipants":
      return `participant:${update.action.type}:${update.userId}:${update.date}`;
    case "updateChatTitle":
      return `title:${update.date}`;
    case "updateChatStreak":
      return update.date ? `streak:${update.date}` : `update:${place}`;
    case "updateE2eeDevicesChanged":
      return update.date ? `keys:${update.userId}:${update.date}` : `update:${place}`;
    default:
      return `update:${place}`;
  }
}
