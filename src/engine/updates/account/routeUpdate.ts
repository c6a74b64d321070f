/*
 * Sends each update outside ChatUpdate to the port, store or helper that handles it. Lists that
 * several updates can make stale are not read here: a flag in the shared effects is raised, and
 * flushAccountEffects reads them after the batch. Asynchronous work is started and left to run, so
 * a return does not mean that it has finished.
 */
import { parsePinnedMessage } from "../../../chatdata/conversations/pinnedMessage";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { unknownVariant } from "../../../foundation/errors/unknownVariant";
import { useAuthStore } from "../../../session/account/authStore";
import { useLimitsStore } from "../../../session/account/limitsStore";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { PREMIUM_PURPOSE, STREAK_RESTORE_PRODUCT } from "../../../wire/payments";
import type { Update, UpdateOf } from "../../../wire/updates";
import type { ChatUpdate } from "../chats/applyChatUpdate";
import { updatesPorts } from "../ports";
import { warnOnFailure } from "../warnOnFailure";
import { contactChanged } from "../watchedPeer";
import type { AccountEffects } from "./accountEffects";
import { applyUser } from "./userUpdates";

/** Hands an update to the store or service that owns its data, without waiting for the work that this starts. */
export function routeUpdate(update: Exclude<Update, ChatUpdate>, effects: AccountEffects): void {
  // Read from updatesPorts on every call, so ports bound after this module has loaded are the ones
  // used.
  const { pins, serviceChat, liveLocation, calls, groupCalls } = updatesPorts;
  switch (update.type) {
    case "updateUser":
      applyUser(update.user);
      break;
    case "updateContact":
      applyContact(update, effects);
      break;
    case "updateDevice":
      effects.devices = true;
      if (update.action.type === "revoked") void signOutIfThisDevice(update.deviceId);
      break;
    case "updatePrimarySwitch":
      effects.primarySwitch = true;
      break;
    case "updateMoodPhotos":
      // Raised even while the feature is off; flushAccountEffects checks the feature before it
      // reads.
      effects.moodPhotos = true;
      break;
    case "updateMessagePinned": {
      const { conversationId, senderId, msgId, scope } = update;
      pins.apply(conversationId, { senderId, msgId, scope, pin: parsePinnedMessage(update) });
      break;
    }
    case "updateServiceMessage":
      bestEffort(serviceChat.apply(update.message), "[updates] служебное сообщение не применилось:");
      break;
    case "updateServiceRead":
      serviceChat.applyRemoteRead(update.maxSeq);
      break;
    case "updateLiveLocation":
      liveLocation.refresh(update.conversationId);
      break;
    case "updatePhoneCall":
      calls.apply(update.phoneCall);
      break;
    case "updateGroupCall":
      groupCalls.refresh(update.conversationId);
      break;
    case "updateGroupCallInvite":
      groupCalls.applyInvite(update);
      break;
    case "updateGroupCallInviteDiscarded":
      groupCalls.endInvite(update.callId);
      break;
    case "updatePayment":
      applyPayment(update);
      break;
    case "updatePremium":
      void useLimitsStore.getState().refresh();
      break;
    default:
      // The satisfies check fails to compile when a type in the union has no case. A type that the
      // server adds later can still arrive at run time, and it ends here.
      unknownVariant(update satisfies never, "updates.update", undefined);
  }
}

function applyContact(update: UpdateOf<"updateContact">, effects: AccountEffects): void {
  const action = update.action.type;
  console.info(`[updates] связь с ${update.userId}: ${action}`);
  // The flags only go up, so a later update in the batch cannot cancel an earlier one. An accepted
  // contact raises contacts, an unblock raises blocked, and a deletion raises both.
  effects.contacts ||= action !== "unblocked";
  effects.blocked ||= action === "unblocked" || action === "deleted";
  contactChanged(update);
}

function applyPayment({ product }: UpdateOf<"updatePayment">): void {
  updatesPorts.payments.refreshPhonePayment();
  if (product === STREAK_RESTORE_PRODUCT || product === PREMIUM_PURPOSE) {
    // Not awaited, so the payment signal below can go out before the new limits have arrived.
    void useLimitsStore.getState().refresh();
  }
  updatesPorts.payments.emitPaymentSignal(product);
}

// The cursor may never pass this update. A device that signs in again relies on the server to leave its own
// revocation out of its pages.
async function signOutIfThisDevice(revokedId: string): Promise<void> {
  // A failed read is logged and yields undefined, and the check below then leaves the user signed
  // in.
  const myDeviceId = await getOrCreateDeviceId().catch((error) =>
    console.warn("[updates] не удалось прочитать deviceId:", error),
  );
  if (!myDeviceId || myDeviceId !== revokedId) return;
  console.warn("[updates] сессия этого устройства отозвана — выхожу из аккаунта");
  await warnOnFailure("выход из аккаунта не удался", () =>
    useAuthStore.getState().clearAuth({ notifyServer: false }),
  );
}
