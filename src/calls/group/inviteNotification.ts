/*
 * Builds the notification that announces a group call invite. One content object serves two forms:
 * a ringing one with Join and Decline, and a general one with Join alone.
 * `presentGroupCallIncoming` displays the result.
 */
import { useChatStore } from "../../chatdata/chatData";
import { t } from "../../foundation/i18n/translate";
import {
  generalNotification,
  type NotificationContent,
  opensApp,
  ringingNotification,
} from "../../notifications/notification";
import type { LocalNotification } from "../../platform/notifications";
import type { IncomingGroupCallRecord } from "../state/callStore";
import { inviteBannerTtlMs } from "./rules";

/**
 * A floor for the time on screen: an invite with 300 ms left still gets 1000.
 */
const SHORTEST_LIFETIME_MS = 1000;

/** The invite of a muted chat does not ring, and there is nothing to decline. */
export function inviteNotification(invite: IncomingGroupCallRecord, silent: boolean): LocalNotification {
  const { callId, conversationId, inviterId, expiresAt } = invite;
  // An invite from the update log has no title.
  const group = useChatStore.getState().conversations[conversationId];
  // With `||` an empty title also falls through, first to the chat's own and then to the
  // translated fallback.
  const title = invite.title || group?.title || t("groupCall.untitled");
  const lifetimeMs = Math.max(SHORTEST_LIFETIME_MS, inviteBannerTtlMs(expiresAt));
  const join = { title: t("groupCall.join"), pressAction: opensApp("groupJoin") };
  const decline = { title: t("call.decline"), pressAction: { id: "groupReject" } };
  // The data hold strings under the names that `parseGroupCallIncoming` reads, so a missing end
  // becomes an empty string.
  const content: NotificationContent = {
    id: callId,
    title,
    body: t(silent ? "groupCall.quietBody" : "groupCall.incomingBody"),
    data: {
      type: "group_call_incoming",
      callId,
      conversationId,
      title,
      inviterId,
      expiresAt: String(expiresAt ?? ""),
      silent: silent ? "1" : "0",
    },
  };
  if (!silent) return ringingNotification({ ...content, android: { actions: [join, decline] } }, lifetimeMs);
  const android = { importance: "default" as const, timeoutAfter: lifetimeMs, actions: [join] };
  return generalNotification({ ...content, android, ios: {} });
}
