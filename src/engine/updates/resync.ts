// When the server no longer has the updates that the device missed, all that they would have told is read anew.

import { chatUpdateWrites, chatWriter } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { usersApi } from "../../chatdata/directory/usersApi";
import { now } from "../../platform/clock";
import { useAuthStore } from "../../session/account/authStore";
import { clearHttpCache } from "../../session/transport/httpCache";
import { chatApi } from "../chatApi";
import { fetchConversation } from "../chatEngine";
import { e2ee } from "../e2ee/e2ee";
import { rereadPrimarySwitch } from "./account/accountEffects";
import { updatesPorts } from "./ports";
import { warnOnFailure } from "./warnOnFailure";

/**
 * Stands in the chat database until a resync has reconciled the conversations. The cursor moves on even when
 * that fails, and nothing else would ever remove the chats that were deleted in the gap.
 */
const CONVERSATIONS_OWED_KEY = "resync.conversationsOwed";
const CONVERSATIONS_FAILED = "ресинк чатов не удался";

const isSignedIn = (userId: string) => useAuthStore.getState().user?.id === userId;
const isPendingDevice = () => useAuthStore.getState().deviceRole === "pending";

export async function resync(userId: string): Promise<void> {
  console.warn("[updates] differenceTooLong — полный ресинк");
  if (isPendingDevice()) return rereadPrimarySwitch();

  const { pins, liveLocation, groupCalls, contacts, devices } = updatesPorts;
  clearHttpCache();
  await pins.invalidateAll();
  liveLocation.clear();
  groupCalls.clearLiveCalls();
  await contacts.refresh();

  if (!isSignedIn(userId)) throw new Error("аккаунт сменился во время ресинка");
  await chatWriter.enqueue("oweConversations", (db) => db.setKv(CONVERSATIONS_OWED_KEY, "1"));
  await Promise.all([
    warnOnFailure("ресинк профиля не удался", () => rereadProfile(userId)),
    devices.isLoaded() ? warnOnFailure("ресинк устройств не удался", devices.refreshSilently) : undefined,
    warnOnFailure(CONVERSATIONS_FAILED, () => reconcileConversations(userId)),
  ]);
}

/** Never fails. */
export function finishResync(userId: string): Promise<void> {
  return warnOnFailure(CONVERSATIONS_FAILED, async () => {
    if (!isSignedIn(userId) || isPendingDevice()) return;
    if (await chatDbLazy.getKv(CONVERSATIONS_OWED_KEY)) await reconcileConversations(userId);
  });
}

async function rereadProfile(userId: string): Promise<void> {
  const self = await usersApi.getSelf();
  if (isSignedIn(userId)) useAuthStore.getState().updateUser(self);
}

async function reconcileConversations(userId: string): Promise<void> {
  const syncStart = now();
  const { data } = await chatApi.getConversations();
  // Every chat that the list lacks is deleted: applied to the next account, it would delete them all.
  if (!isSignedIn(userId)) return;
  useUserDirectoryStore.getState().rememberUsers(data.users);
  await chatUpdateWrites().reconcileServerConversations(data.conversations, syncStart);
  for (const { id, conversationType } of data.conversations) {
    if (conversationType === "group" && isSignedIn(userId)) await renewGroup(userId, id);
  }
  if (!isSignedIn(userId)) return;
  await chatWriter.enqueue("settleConversations", (db) => db.deleteKv(CONVERSATIONS_OWED_KEY));
}

/** The list names no members, and whoever has left in the gap still holds the key that this device sends with. */
async function renewGroup(userId: string, conversationId: string): Promise<void> {
  await warnOnFailure("группа не дотянута", () => fetchConversation(conversationId));
  if (isSignedIn(userId)) await e2ee.resetGroupSession(conversationId);
}
