/*
 * Draws the row of buttons under a contact card. The user id on the card is compared with the
 * reader's own id, contacts and sent invitations, and the resulting flags decide what is drawn. A
 * tap hands over to the call, chat, invitation or phone book command. Names for a call or a chat
 * go through trustedName first, because the card's own name was typed by its sender.
 */
import { startOutgoingCall } from "../../calls/oneToOne/startOutgoingCall";
import { openDirectChat } from "../../chats/actions/directChats";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import type { ContactCard } from "../../content/envelope/payloads";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, spacing } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useMainNavigation } from "../../routes/routes";
import { useMyUserId } from "../../session/account/myUserId";
import { IconCall, IconChat, type IconComponent, IconUserPlus } from "../../uikit/UiKit";
import type { ContactEntry } from "../../wire/contacts";
import type { bubbleTone } from "../chrome/tone";
import { addToPhoneBook, inviteFromCard, trustedName } from "./cardCommands";
import { type ContactBubbleActions, resolveContactBubbleActions } from "./contactCards";

interface CardActionsProps {
  /**
   * The card comes whole and uncut, since addToPhoneBook needs its full name and all its numbers.
   */
  card: ContactCard;
  tone: ReturnType<typeof bubbleTone>;
}

/** What the reader can do about the person on a card. It follows the reader's contacts and requests. */
export function CardActions({ card, tone }: CardActionsProps) {
  const { userId = "", displayName } = card;
  // The flags allow two buttons at most: a contact gets call and message, while others get one
  // button, the note about a sent invitation, or nothing.
  const offered = useOfferedActions(userId);
  const color = tone.accent;
  return (
    <View style={styles.row}>
      {offered.canCall && (
        <Action
          Icon={IconCall}
          label={t("chats.contactBubble.call")}
          color={color}
          onPress={() => startOutgoingCall(userId, trustedName(userId, displayName), false)}
        />
      )}
      {offered.canMessage && <WriteAction userId={userId} nameOnCard={displayName} color={color} />}
      {offered.canInvite && (
        <Action
          Icon={IconUserPlus}
          label={t("chats.contactBubble.invite")}
          color={color}
          onPress={() => inviteFromCard(userId)}
        />
      )}
      {offered.inviteSent && (
        <View style={styles.action}>
          <Text style={[styles.label, { color: tone.muted }]}>{t("chats.contactBubble.inviteSent")}</Text>
        </View>
      )}
      {offered.canAddToContacts && (
        <Action
          Icon={IconUserPlus}
          label={t("chats.contactBubble.addToContacts")}
          color={color}
          onPress={() => addToPhoneBook(card)}
        />
      )}
    </View>
  );
}

function useOfferedActions(userId: string): ContactBubbleActions {
  // Both selectors boil a list down to a boolean, so a change to the lists that leaves the answer
  // alone need not draw the card again.
  const isAmong = (entries: readonly ContactEntry[]) => entries.some((entry) => entry.userId === userId);
  const isSelf = useMyUserId() === userId;
  const inContacts = useContactsStore(({ contacts }) => isAmong(contacts));
  const invitePending = useContactsStore(({ outgoing }) => isAmong(outgoing));
  return resolveContactBubbleActions({ userId, isSelf, inContacts, invitePending });
}

/**
 * It is a component of its own so that the navigation hook runs only for cards that offer a chat.
 * The name is looked up at the tap, not at drawing, so it reflects what is known about the person
 * by then.
 */
function WriteAction({ userId, nameOnCard, color }: { userId: string; nameOnCard: string; color: string }) {
  const navigation = useMainNavigation();
  return (
    <Action
      Icon={IconChat}
      label={t("chats.contactBubble.message")}
      color={color}
      onPress={() => openDirectChat(navigation, userId, trustedName(userId, nameOnCard))}
    />
  );
}

interface ActionProps {
  Icon: IconComponent;
  label: string;
  color: string;
  /**
   * The result is dropped, so a handler may be async but has to deal with its own failures, as
   * inviteFromCard does.
   */
  onPress(): unknown;
}

function Action({ Icon, label, color, onPress }: ActionProps) {
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({ pressed }) => [styles.action, pressed && styles.pressed]}
    >
      <Icon size={16} color={color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

/**
 * The note about a sent invitation shares the action style with the buttons, so the row keeps its
 * height when the note replaces the invite button, unless a label wraps.
 */
const styles = StyleSheet.create({
  // The user's own card has no actions, and its avatar must still keep off the bubble's edge.
  row: { minHeight: spacing.sm, flexDirection: "row", flexWrap: "wrap", columnGap: spacing.lg },
  action: { minHeight: 44, maxWidth: "100%", flexDirection: "row", alignItems: "center", gap: 6 },
  pressed: { opacity: 0.6 },
  label: { flexShrink: 1, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
});
