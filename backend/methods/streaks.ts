/*
 * Sets the look of a conversation's streak, hides it for one member, or hands over to
 * restoreStreak. The style belongs to the conversation and its change is told to all viewers,
 * while hiding belongs to the member and is logged for that account alone. A request that changes
 * nothing returns early without an update.
 */
import type { StreakMethods } from "../../src/wire/chat";
import { DRAWABLE_STYLES } from "../../src/wire/constants";
import { appConfig } from "../accounts/configuration";
import type { Backend } from "../backend";
import { isReadOnly, membershipOf, tellViewers } from "../chats/conversations";
import { requireAdmin, requireOpen } from "../chats/groups";
import { flag, id, object } from "../core/checks";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { streakOf } from "../streaks/counting";
import { restoreStreak } from "../streaks/restore";
import { appendUpdate } from "../updates/log";
import type { Service } from "./method";

function isOfferedStyle(backend: Backend, style: string): boolean {
  const { streakStyles } = appConfig(backend);
  // Without an array in the configuration the built-in styles are offered. An empty array still
  // counts as one and offers nothing.
  const offered: readonly unknown[] = Array.isArray(streakStyles) ? streakStyles : DRAWABLE_STYLES;
  return offered.includes(style);
}

export const streakMethods: Service<keyof StreakMethods> = {
  "chat.updateStreakStyle": {
    verb: "POST",
    input: object({ conversationId: id, style: id }),
    run(caller, { conversationId, style }) {
      const { conversation, member } = membershipOf(caller, conversationId);
      requireOpen(conversation);
      // Only groups ask for an admin; in other conversations any member may set the style.
      if (conversation.type === "group") requireAdmin(member);
      if (isReadOnly(conversation, caller.account)) refuse("CONTACT_NOT_FOUND");
      if (!isOfferedStyle(caller.backend, style)) refuse("INPUT_INVALID");
      // This follows the checks, so a member without the right is refused even for the current
      // style. It precedes countNews, so repeating a style is not counted.
      if (streakOf(conversation).style === style) return {};
      countNews(caller);
      // The copy keeps the other fields of the streak and replaces the style alone.
      conversation.streak = { ...streakOf(conversation), style };
      tellViewers(caller.backend, conversation, { type: "updateChatStreakStyle", conversationId, style });
      return {};
    },
  },
  "chat.toggleStreakHidden": {
    verb: "POST",
    input: object({ conversationId: id, hidden: flag }),
    run(caller, { conversationId, hidden }) {
      const { member } = membershipOf(caller, conversationId);
      // An unset flag counts as false, so showing a streak that was never hidden changes nothing.
      if (hidden === (member.streakHidden ?? false)) return {};
      member.streakHidden = hidden;
      appendUpdate(caller.backend, caller.account, {
        type: "updateChatStreakHidden",
        conversationId,
        hidden,
      });
      return {};
    },
  },
  "chat.restoreStreak": {
    verb: "POST",
    input: object({ conversationId: id, randomId: id }),
    run: restoreStreak,
  },
};
