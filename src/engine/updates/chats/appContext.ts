/*
 * Connects the updates about chats to the running app. It keeps no state of its own: the reads ask
 * the chat, directory, session and config stores when they are called, so a value can differ
 * before and after an awaited write. Work for the server or the encryption sessions is passed on
 * to the chat engine. Callers take functions out of the object, as `removeChat` does by
 * destructuring, so a member must work without `this`.
 */
import { chatUpdateWrites, useChatStore } from "../../../chatdata/chatData";
import { useUserDirectoryStore } from "../../../chatdata/directory/userDirectoryStore";
import { usersApi } from "../../../chatdata/directory/usersApi";
import { useAuthStore } from "../../../session/account/authStore";
import { appConfig } from "../../../session/config/appConfigStore";
import {
  fetchOrForget,
  finishArrived,
  flushQueuedMessages,
  mergeServerList,
  noteConversationUpdate,
} from "../../chatEngine";
import { e2ee } from "../../e2ee/e2ee";
import { updatesPorts } from "../ports";
import { directConversationIdOf, readOnlyChanged } from "../watchedPeer";
import type { ChatUpdateContext } from "./context";

const conversation = (id: string) => useChatStore.getState().conversations[id];
const directoryCard = (userId: string) => useUserDirectoryStore.getState().byId[userId];

export const appContext: ChatUpdateContext = {
  chat: chatUpdateWrites,
  myUserId: () => useAuthStore.getState().user?.id,
  // A conversation that the store lacks gives an empty list, which `applyParticipants` takes as
  // the sign that nothing is left to correct.
  membersOf: (id) => conversation(id)?.members ?? [],
  directoryCard,
  hasUser: (userId) => directoryCard(userId) !== undefined,
  directConversationIdOf,
  // A conversation missing from the store counts as not hidden, so the config alone decides.
  streakLineAllowed: (id) => appConfig().streaks.enabled && !conversation(id)?.streakHidden,

  getUsers: (userIds) => usersApi.getUsers(userIds),
  rememberUsers: (cards) => useUserDirectoryStore.getState().rememberUsers(cards),
  fetchOrForget: (id) => fetchOrForget(id),
  mergeServerList: () => mergeServerList(),
  outdateAnswers: (id) => noteConversationUpdate(id),
  resetGroupSession: (id) => e2ee.resetGroupSession(id),
  resetDevicesOf: (...peer) => e2ee.resetDevicesOf(...peer),
  flushQueuedMessages: () => flushQueuedMessages(),
  finishArrived: () => finishArrived(),

  // An invite to another conversation goes on ringing. The port is read at the call, since the
  // real one may be bound after this module has loaded.
  beforeChatDeleted(conversationId) {
    const invite = updatesPorts.groupCalls.ringingInvite();
    if (invite?.conversationId === conversationId) {
      updatesPorts.groupCalls.dismissInvite(invite.callId, "чат удалён");
    }
  },
  readOnlyChanged,
};
