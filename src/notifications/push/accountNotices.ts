// These notifications use only what is in memory already, and none of them ever rejects.

import { lookUpPerson } from "../../chats/contacts/personLookup";
import { serviceMessageText } from "../../chats/service/noticeTexts";
import { useServiceChatStore } from "../../chats/service/serviceChatStore";
import { t } from "../../foundation/i18n/translate";
import { showGeneralNotification } from "../notification";
import { SERVICE_CHAT_NOTIFICATION_ID } from "../seenChat";

/**
 * Without a known name the title falls back to an anonymous one. The id holds the user's id, so a
 * second notice about the same person replaces the first, while two people get one each.
 */
export function showPeerCompromisedNotification(userId: string): Promise<void> {
  const name = lookUpPerson(userId).card?.displayName;
  return showGeneralNotification(
    "[peer-security] не удалось показать уведомление о захвате аккаунта собеседника:",
    {
      id: `peer-compromised-${userId}`,
      title: name ? t("peerSecurity.pushCompromised", { name }) : t("peerSecurity.pushCompromisedAnonymous"),
      body: t("peerSecurity.pushCompromisedBody"),
      data: { type: "peer_compromised", userId },
    },
  );
}

/**
 * An empty `switchId` gives the plain shared id, so notices without one replace each other.
 */
export function showPrimarySwitchNotification(switchId: string): Promise<void> {
  return showGeneralNotification("[primary] не удалось показать уведомление о смене основного:", {
    id: switchId ? `primary-switch-${switchId}` : "primary-switch",
    title: t("primarySwitch.pushTitle"),
    body: t("primarySwitch.pushBody"),
    data: { type: "primary_switch", switchId },
  });
}

/**
 * The push brings only an id, and the text comes from the store. If the message is not there, the
 * fallback text is shown, so the push still says something. The fixed id keeps a single service
 * notification, which the next one replaces.
 */
export function handleServiceMessagePush(messageId: string | undefined): Promise<void> {
  const notice = useServiceChatStore.getState().messages.find(({ id }) => id === messageId);
  return showGeneralNotification("[service-chat] не удалось показать уведомление:", {
    id: SERVICE_CHAT_NOTIFICATION_ID,
    title: t("service.title"),
    body: notice ? serviceMessageText(notice) : t("service.pushFallback"),
    data: { type: "service_message" },
  });
}
