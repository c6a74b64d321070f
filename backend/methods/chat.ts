/*
 * Serves the requests about conversations, from listing and pinning to groups, their members and
 * their invites. A handler that is given a conversation id turns it into a membership or a managed
 * group before it acts, or leaves that to the function it calls. Many changes end in withPts,
 * which is called after the change, and two settings write their own entry to the account's update
 * log. Users named in the input are resolved to accounts before they reach the group functions.
 */
import type { ChatMethods } from "../../src/wire/chat";
import { GROUP_TITLE_MAX_LENGTH, MAX_IDS_PER_ACK, REFERENCE_MAX_LENGTH } from "../../src/wire/constants";
import type { InputUser } from "../../src/wire/records";
import { resolveUser } from "../accounts/accounts";
import type { Caller } from "../backend";
import { conceal, membershipOf } from "../chats/conversations";
import { deleteDirectForBoth, resolveDirect } from "../chats/direct";
import {
  addParticipants,
  createGroup,
  deleteGroup,
  joinByInvite,
  managedGroup,
  removeParticipants,
  requireAdmin,
  resetInvite,
  setRole,
  setTitle,
} from "../chats/groups";
import { markRead } from "../chats/marks";
import { pinsSeenBy, setPinned } from "../chats/pinnedMessages";
import { describeConversation, listConversations } from "../chats/views";
import {
  flag,
  id,
  inputUser,
  list,
  name,
  nothing,
  nullable,
  object,
  oneOf,
  text,
  time,
  where,
} from "../core/checks";
import { iso } from "../core/time";
import { acknowledge } from "../messaging/queue";
import { appendUpdate, withPts } from "../updates/log";
import type { Service } from "./method";

const inConversation = object({ conversationId: id });
const participants = object({ conversationId: id, userIds: list(inputUser) });
const title = name(GROUP_TITLE_MAX_LENGTH);

/**
 * Applies the id check and a cap on length; a text of exactly REFERENCE_MAX_LENGTH characters
 * still passes.
 */
const reference = where(id, ({ length }) => length <= REFERENCE_MAX_LENGTH);

/**
 * Keeps the order of the input and does not drop duplicates. It is evaluated as an argument, so an
 * error for one user stops the request before the group function is entered.
 */
const resolveUsers = (caller: Caller, users: InputUser[]) => users.map((user) => resolveUser(caller, user));

export const chatMethods: Service<keyof ChatMethods> = {
  "chat.getConversations": { verb: "GET", conditional: true, input: nothing, run: listConversations },
  "chat.getConversation": {
    verb: "GET",
    input: object({ id }),
    // The conversation is reached through the caller's membership, not looked up by its id alone.
    run: (caller, input) => describeConversation(caller, membershipOf(caller, input.id).conversation),
  },
  "chat.resolveDirect": {
    verb: "POST",
    input: object({ userId: inputUser }),
    run: (caller, { userId }) => ({ conversationId: resolveDirect(caller, resolveUser(caller, userId)).id }),
  },
  "chat.deleteConversation": {
    verb: "POST",
    input: object({ conversationId: id, revoke: flag }),
    run(caller, { conversationId, revoke }) {
      const { conversation, member } = membershipOf(caller, conversationId);
      // Without revoke only the caller's own membership is handed to conceal, whatever the type of
      // conversation. With revoke a direct chat is deleted for both sides by either of them, while
      // a group needs an admin.
      if (!revoke) {
        conceal(caller.backend, conversation, member);
      } else if (conversation.type === "direct") {
        deleteDirectForBoth(caller, conversation);
      } else {
        // Has to come before deleteGroup, which is given only the backend and the conversation and
        // so cannot tell who asks.
        requireAdmin(member);
        deleteGroup(caller.backend, conversation);
      }
      return withPts(caller);
    },
  },
  "chat.toggleConversationPin": {
    verb: "POST",
    input: object({ conversationId: id, pinned: flag }),
    run(caller, { conversationId, pinned }) {
      const { member } = membershipOf(caller, conversationId);
      // Pinning twice keeps the first time: pinned at 10:00 and again at 11:00, the chat stays at
      // 10:00. Unpinning sets null, so a later pin gets a new time.
      const pinnedAt = pinned ? (member.pinnedAt ?? iso(caller.backend.now())) : null;
      member.pinnedAt = pinnedAt;
      // Appended even if the value did not change, so a repeated request also leaves an entry in
      // the log.
      appendUpdate(caller.backend, caller.account, { type: "updateChatPinned", conversationId, pinnedAt });
      return { pinnedAt };
    },
  },
  "chat.updateNotifySettings": {
    verb: "POST",
    input: object({ conversationId: id, muteUntil: nullable(time) }),
    run(caller, { conversationId, muteUntil }) {
      // The setting belongs to the caller's membership, so the other members' settings are not
      // touched. Null is stored as it comes.
      membershipOf(caller, conversationId).member.muteUntil = muteUntil;
      appendUpdate(caller.backend, caller.account, {
        type: "updateChatNotifySettings",
        conversationId,
        muteUntil,
      });
      return { muteUntil };
    },
  },

  "chat.ackMessages": {
    verb: "POST",
    input: object({ ids: list(id, MAX_IDS_PER_ACK) }),
    run(caller, { ids }) {
      // The list check has already limited the ids to MAX_IDS_PER_ACK, so this gets a bounded
      // batch.
      acknowledge(caller, ids);
      return {};
    },
  },
  "chat.readHistory": {
    verb: "POST",
    input: object({ conversationId: id, maxDate: time }),
    run(caller, { conversationId, maxDate }) {
      markRead(caller.backend, membershipOf(caller, conversationId), maxDate);
      return withPts(caller);
    },
  },
  "chat.getReadParticipants": {
    verb: "GET",
    input: inConversation,
    run(caller, { conversationId }) {
      const { conversation, member } = membershipOf(caller, conversationId);
      // Compares objects, not ids, and so relies on membershipOf returning the very object that
      // conversation.members holds. A copy would leave the caller in the list.
      const others = [...conversation.members.values()].filter((other) => other !== member);
      // The fields of inbox are laid out flat beside the other two. They come last, so a field
      // there called userId or joinedAt would win.
      return { participants: others.map(({ userId, joinedAt, inbox }) => ({ userId, joinedAt, ...inbox })) };
    },
  },
  "chat.getPinnedMessages": {
    verb: "GET",
    conditional: true,
    input: inConversation,
    run: (caller, { conversationId }) => ({ pins: pinsSeenBy(membershipOf(caller, conversationId)) }),
  },
  "chat.updatePinnedMessage": {
    verb: "POST",
    input: object({
      conversationId: id,
      target: object({ senderId: reference, msgId: reference }),
      scope: oneOf("self", "all"),
      pinned: flag,
    }),
    run: (caller, input) => ({ pinnedAt: setPinned(caller, input) }),
  },

  "chat.createGroup": {
    verb: "POST",
    input: object({ randomId: id, title, userIds: list(inputUser) }),
    run(caller, input) {
      const conversationId = createGroup(
        caller,
        input.randomId,
        input.title,
        resolveUsers(caller, input.userIds),
      );
      // The spread is evaluated after createGroup has returned, so withPts is asked once the group
      // exists.
      return { conversationId, ...withPts(caller) };
    },
  },
  "chat.addParticipants": {
    verb: "POST",
    input: participants,
    run(caller, { conversationId, userIds }) {
      // Arguments are evaluated from left to right, so managedGroup has its say before any user is
      // looked up.
      addParticipants(caller, managedGroup(caller, conversationId), resolveUsers(caller, userIds));
      return withPts(caller);
    },
  },
  "chat.deleteParticipants": {
    verb: "POST",
    input: participants,
    run(caller, { conversationId, userIds }) {
      // Takes the bare id, where adding takes a managed group, so finding the group and judging
      // the caller are left to removeParticipants.
      removeParticipants(caller, conversationId, resolveUsers(caller, userIds));
      return withPts(caller);
    },
  },
  "chat.updateParticipantRole": {
    verb: "POST",
    input: object({ conversationId: id, userId: inputUser, role: oneOf("admin", "member") }),
    run(caller, { conversationId, userId, role }) {
      setRole(caller, managedGroup(caller, conversationId), resolveUser(caller, userId).id, role);
      return withPts(caller);
    },
  },
  "chat.updateTitle": {
    verb: "POST",
    input: object({ conversationId: id, title }),
    run(caller, input) {
      setTitle(caller, managedGroup(caller, input.conversationId), input.title);
      return withPts(caller);
    },
  },
  "chat.exportInvite": {
    verb: "POST",
    input: inConversation,
    run(caller, { conversationId }) {
      const group = managedGroup(caller, conversationId);
      // An existing token is given out again, so two exports in a row return the same one. Only a
      // group without a token gets one made here.
      return { inviteToken: group.inviteToken ?? resetInvite(caller.backend, group) };
    },
  },
  "chat.resetInvite": {
    verb: "POST",
    input: inConversation,
    // Unlike the export, this calls resetInvite even if the group already has a token.
    run: (caller, { conversationId }) => ({
      inviteToken: resetInvite(caller.backend, managedGroup(caller, conversationId)),
    }),
  },
  "chat.importInvite": {
    verb: "POST",
    input: object({ token: text }),
    run(caller, { token }) {
      // The token is all the caller brings, so the answer has to tell which conversation it led
      // to.
      const group = joinByInvite(caller, token);
      return { conversationId: group.id, ...withPts(caller) };
    },
  },
};
