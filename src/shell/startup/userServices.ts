import { resumeGroupCallInvite } from "../../calls/group/invites";
import { owedHangUps } from "../../calls/signalling/owedHangUps";
import { readCallHistory } from "../../calls/signalling/runner";
import { chatWriter, useChatStore } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { useStickerStore } from "../../chatdata/stickers/stickerStore";
import { startFirstMessages } from "../../chats/actions/firstMessages";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { owedWithdrawal } from "../../chats/phoneBook/consentWithdrawal";
import { usePhoneBookStore } from "../../chats/phoneBook/phoneBookStore";
import { syncPhoneBookIfDue } from "../../chats/phoneBook/sync";
import { useServiceChatStore } from "../../chats/service/serviceChatStore";
import { startChat, stopChat } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { untilDone } from "../../foundation/async/retries";
import { type Stop, stopAll } from "../../foundation/async/stop";
import { onForeground } from "../../foundation/onForeground";
import { onReturn } from "../../foundation/onReturn";
import { useLiveLocationStore } from "../../location/live/liveLocationStore";
import { reconcileLiveSharing } from "../../location/live/liveSharing";
import { owedStops } from "../../location/live/owedStops";
import { startMediaQueue, stopMediaQueue } from "../../media/queue/mediaQueue";
import { interruptPlayback } from "../../media/voice/currentPlayback";
import { canShowFullScreenCall, requestNotificationPermission } from "../../notifications/permissions";
import { setupForegroundHandler } from "../../notifications/push/handlers";
import { keepStorage } from "../../platform/lastingStorage";
import { maybeAutoBackup } from "../../security/backup/backupService";
import { owedListEntries } from "../../security/backup/restoredChats";
import { owedSkips } from "../../security/link/phoneSide";
import { useLimitsStore } from "../../session/account/limitsStore";
import { useLanguageStore } from "../../session/language/languageStore";
import { keepPushRegistered } from "../../session/push/pushRegistration";
import { useAvatarProvidersStore } from "../../uikit/avatars/providersStore";
import { isBootstrapHandling } from "./bootstrap/runner";

/**
 * Reads what the device and the server know of the account; the server is asked until it has answered.
 * A pending device is signed in, but waits for the primary phone to let it in.
 */
export function hydrateAccount(userId: string, isPending: boolean): Stop | undefined {
  bestEffort(useUserDirectoryStore.getState().hydrate());
  bestEffort(readCallHistory());
  bestEffort(useContactsStore.getState().hydrate());
  bestEffort(useLiveLocationStore.getState().hydrate());
  bestEffort(usePhoneBookStore.getState().hydrateBook());
  bestEffort(useServiceChatStore.getState().hydrate());

  // The bootstrap's own steps load the same things.
  if (isPending || isBootstrapHandling(userId)) return;
  bestEffort(useLimitsStore.getState().refresh());
  return stopAll([
    // The app may have been closed before it could read what an update had named.
    untilDone(useContactsStore.getState().refresh, "[contacts] списки на старте не прочитаны:"),
    untilDone(useAvatarProvidersStore.getState().load, "avatarProvidersStore.load failed:"),
    untilDone(useServiceChatStore.getState().refresh, "[app] serviceChat.refresh на старте не удался:"),
  ]);
}

/** The previews in the chat list follow the language. */
export async function translatePreviews(): Promise<void> {
  await Promise.all([useLanguageStore.getState().hydrate(), useStickerStore.getState().hydrate()]);
  await chatWriter.translatePreviews(useLanguageStore.getState().resolved);
}

/** The media queue sends through the chat engine, so it starts after it and stops before it. */
export function startMessaging(): Stop {
  bestEffort(keepStorage(), "[app] браузер не ответил, сохранит ли данные:");
  startChat();
  startMediaQueue();
  const stopFirstMessages = startFirstMessages();
  return () => {
    stopFirstMessages();
    // A voice message plays on without its thread, but not without its account.
    interruptPlayback();
    stopMediaQueue();
    stopChat();
  };
}

/** Catches up with what may have changed while the app was away. */
export function startForegroundChecks(): Stop {
  const reconcile = () => bestEffort(reconcileLiveSharing(), "[live] сверка трансляции не удалась:");
  reconcile();
  return stopAll([
    owedStops.start(),
    owedWithdrawal.start(),
    owedHangUps.start(),
    owedSkips.start(),
    owedListEntries.start(),
    untilDone(resumeGroupCallInvite, "[call] групповой входящий не проверен после запуска:"),
    onForeground(reconcile),
    onReturn(() => bestEffort(useLimitsStore.getState().refreshIfStale())),
  ]);
}

export function startPushServices(): Stop {
  bestEffort(checkFullScreenCalls());
  return stopAll([keepPushRegistered(askPermission()), setupForegroundHandler()]);
}

/** Never rejects: a device without the permission still registers its token. */
async function askPermission(): Promise<void> {
  try {
    if (await requestNotificationPermission()) return;
    console.warn("Разрешение на уведомления не выдано — входящие звонки в фоне не появятся");
  } catch (error) {
    console.warn("requestNotificationPermission failed:", error);
  }
}

async function checkFullScreenCalls(): Promise<void> {
  if (await canShowFullScreenCall()) return;
  console.warn(
    "USE_FULL_SCREEN_INTENT не разрешён — на локскрине вместо экрана звонка будет плашка. Включается в настройках: openFullScreenCallSettings()",
  );
}

/** Uploads the phone book and makes a backup when they are due: now, and at every return to the foreground. */
export function startUpkeep(userId: string): Stop {
  void syncPhoneBookIfDue();
  const backUpIfDue = () => bestEffort(maybeAutoBackup());
  backUpIfDue();
  // At a cold start the device learns only a moment later that it is the one that makes backups.
  // After a sign-in it has no history worth saving yet.
  const stopWaitingForKeys = useChatStore.subscribe(({ e2eeState }, before) => {
    if (before.e2eeState === "unknown" && e2eeState === "this-device" && !isBootstrapHandling(userId))
      backUpIfDue();
  });
  const stopForeground = onForeground(() => {
    void syncPhoneBookIfDue();
    backUpIfDue();
  });
  return stopAll([stopWaitingForKeys, stopForeground]);
}
