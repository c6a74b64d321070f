import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { t } from "../../foundation/i18n/translate";
import { showGeneralNotification } from "../notification";
import type { PushPayload } from "./payload";

export function contactPushCopy(type: string, name: string | undefined): { title: string; body: string } {
  const family = type === "contact_invite" ? "notif.contactInvite" : "notif.contactAccepted";
  return { title: t(`${family}Title`), body: name ? t(`${family}Body`, { name }) : t(`${family}BodyNoName`) };
}

/** A contact request or its acceptance. It is shown also while the app is on screen. Never rejects. */
export function handleContactPush(push: PushPayload): Promise<void> {
  const type = push.type === "contact_invite" ? "contact_invite" : "contact_accepted";
  const peer = type === "contact_invite" ? "sender" : "accepter";
  const contactId = push.contactId || undefined;
  const peerId = push[`${peer}Id`] || undefined;
  const peerName = push[`${peer}Name`] || undefined;

  if (peerId) useUserDirectoryStore.getState().remember(peerId, push[`${peer}AvatarId`] || undefined);
  void useContactsStore.getState().refreshQuietly();
  console.log(`[contacts] пуш ${type}${contactId ? ` ${contactId}` : ""}`);
  return showGeneralNotification("[contacts] не удалось показать уведомление:", {
    id: contactId && `contact-${contactId}-${type}`,
    ...contactPushCopy(type, peerName),
    data: { type, contactId, peerId, peerName },
  });
}
