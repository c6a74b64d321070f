// When the server no longer has the updates that the device missed, all that they would have told is read anew.

import { chatUpdateWrites, chatWriter } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { rereadOwnProfile } from "../../chatdata/directory/ownProfile";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { now } from "../../platform/clock";
import { useAuthStore } from "../../session/account/authStore";
import { currentStay, type Stay } from "../../session/account/stay";
import { clearHttpCache } from "../../session/transport/httpCache";
import { chatApi } from "../chatApi";
import { fetchConversation, mergeServerList } from "../chatEngine";
import { e2ee } from "../e2ee/e2ee";
import { updatesPorts } from "./ports";
import { warnOnFailure } from "./warnOnFailure";

/**
 * Stands in the chat database until a resync has reconciled the conversations. The cursor moves on even when
 * that fails, and nothing else would ever remove the chats that were deleted in the gap.
 */
const CONVERSATIONS_OWED_KEY = "resync.conversationsOwed";
const CONVERSATIONS_FAILED = "ресинк чатов не удался";

const isPendingDevice = () => useAuthStore.getState().deviceRole === "pending";

export async function resync(): Promise<void> {
  console.warn("[updates] differenceTooLong — полный ресинк");
  const { pins, liveLocation, groupCalls, contacts, devices } = updatesPorts;
  if (isPendingDevice()) return devices.refreshPrimarySwitch();

  const writer = currentStay().guard(chatWriter);
  clearHttpCache();
  await pins.invalidateAll();
  liveLocation.forget();
  groupCalls.clearLiveCalls();
  await contacts.refresh();

  await writer.enqueue("oweConversations", (db) => db.setKv(CONVERSATIONS_OWED_KEY, "1"));
  await Promise.all([
    rereadOwnProfile(),
    devices.isLoaded() ? warnOnFailure("ресинк устройств не удался", devices.refreshSilently) : undefined,
    warnOnFailure(CONVERSATIONS_FAILED, reconcileConversations),
  ]);
}

/** A contact or a chat that came after the sign-in had read the lists, and before the log's first position, is in no update. */
export async function initialSync(): Promise<void> {
  if (isPendingDevice()) return;
  await Promise.all([updatesPorts.contacts.refresh(), mergeServerList()]);
}

/** Never fails. */
export function finishResync(): Promise<void> {
  return warnOnFailure(CONVERSATIONS_FAILED, async () => {
    if (isPendingDevice()) return;
    if (await chatDbLazy.getKv(CONVERSATIONS_OWED_KEY)) await reconcileConversations();
  });
}

/** Every chat that the list lacks is deleted: applied to the next account, it would delete them all. */
async function reconcileConversations(): Promise<void> {
  const stay = currentStay();
  const syncStart = now();
  const { data } = await chatApi.getConversations();
  useUserDirectoryStore.getState().rememberUsers(data.users);
  await stay.guard(chatUpdateWrites()).reconcileServerConversations(data.conversations, syncStart);
  for (const { id, conversationType } of data.conversations) {
    if (conversationType === "group") await renewGroup(stay, id);
  }
  await stay.guard(chatWriter).enqueue("settleConversations", (db) => db.deleteKv(CONVERSATIONS_OWED_KEY));
}

/** The list names no members, and whoever has left in the gap still holds the key that this device sends with. */
async function renewGroup(stay: Stay, conversationId: string): Promise<void> {
  await warnOnFailure("группа не дотянута", () => fetchConversation(conversationId));
  await stay.guard(e2ee).resetGroupSession(conversationId);
}
