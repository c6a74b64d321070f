import { resolveMemberName } from "../../chatdata/directory/memberName";
import { contactActions } from "../../chats/actions/contactActions";
import { lookUpPerson } from "../../chats/contacts/personLookup";
import { requestContactsPermission } from "../../chats/phoneBook/permission";
import type { ContactCard } from "../../content/envelope/payloads";
import { alertFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { setString } from "../../platform/clipboard";
import { openContactForm } from "../../platform/phoneBook";

/** Whoever sends a card may write any name on it, so that name is the last choice for a chat or a call. */
export function trustedName(userId: string, nameOnCard: string): string {
  return resolveMemberName({ ...lookUpPerson(userId), fallbackName: nameOnCard });
}

export async function inviteFromCard(userId: string): Promise<void> {
  try {
    await contactActions.invite(userId);
    Alert.alert(t("common.done"), t("chats.contactBubble.inviteSent"));
  } catch (error) {
    alertFailure(error, t("contacts.inviteSendFailed"));
  }
}

/** Where the system's form cannot be had, the user at least gets the number. */
export async function addToPhoneBook({ displayName, phones }: ContactCard): Promise<void> {
  try {
    if (await requestContactsPermission()) {
      await openContactForm({ displayName, phones: phones.map((number) => ({ label: "mobile", number })) });
      return;
    }
  } catch (error) {
    console.warn("[chat] не удалось открыть форму добавления контакта:", error);
  }
  const [phone] = phones;
  if (!phone) return;
  setString(phone);
  Alert.alert(t("chats.contactBubble.copiedTitle"), phone);
}
