// This folder is about who the user talks to: the chat list, contacts, groups, user cards and search. This
// screen, the list of chats, is where the app opens.

import { useState } from "react";
import { useChatStore } from "../../../chatdata/chatData";
import { draftPeerOf } from "../../../chatdata/conversations/draftConversation";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { syncE2eeStatus } from "../../../engine/chatEngine";
import { t } from "../../../foundation/i18n/translate";
import { makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { View } from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import { useMainNavigation } from "../../../routes/routes";
import { TitledModal } from "../../../uikit/modals/TitledModal";
import {
  EmptyState,
  IconButton,
  IconChat,
  type IconComponent,
  IconPlus,
  IconSearch,
  PrimaryButton,
  ScreenHeader,
} from "../../../uikit/UiKit";
import { openDirectChat } from "../../actions/directChats";
import { resolveChatTitle } from "../../contacts/displayNames";
import type { PersonCard } from "../../contacts/personCards";
import { lookUpPerson } from "../../contacts/personLookup";
import { ContactPicker } from "../../contacts/pick/ContactPicker";
import { useContactCards } from "../../contacts/useContactCards";
import { ChatList } from "../ChatList";
import { CHAT_LIST_TABS } from "../listRules";
import { ActivationBanner, BackupBanner, IncomingHistoryBanner, StorageBanner } from "./banners";
import { CreateMenu, HeldChatMenu } from "./menus";
import { useHeaderSearch } from "./useHeaderSearch";

/**
 * Shared by the header buttons and the placeholder, so that the room kept free is as wide as the
 * button that may fill it.
 */
const BUTTON_SIZE = 40;

/**
 * Stands outside the component to keep one identity: a function made anew at each render would
 * make the focus effect run again each time. It returns nothing, because an effect may only return
 * a cleanup function, not a promise.
 */
function checkEncryption(): void {
  void syncE2eeStatus();
}

/**
 * Joins the list with its header, banners and overlays. An undefined search query means that no
 * search is open, and only then are the banners shown. The menu, the contact picker and the held
 * chat's menu each hang on a state of their own here, which their onClose resets.
 */
export function ChatsScreen() {
  const styles = useStyles();
  const navigation = useMainNavigation();
  const e2eeState = useChatStore((state) => state.e2eeState);
  // Also false while the state is still "unknown", so neither the plus button nor the invitation
  // to start a first chat shows before the state is known.
  const canWrite = e2eeState === "this-device";
  const contacts = useContactCards();
  const search = useHeaderSearch();
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [isPicking, setPicking] = useState(false);
  // Holds the chat itself instead of a flag; undefined means that no chat is held.
  const [heldChat, setHeldChat] = useState<ConversationMeta>();
  useFocusEffect(checkEncryption);

  // Both the create menu and the empty list lead here, and so to the same picker.
  const pickContact = () => setPicking(true);

  // Serves the picker as well as contacts found by the header search; for the latter, closing the
  // picker changes nothing. Only the id is taken from the card, and the title is resolved from a
  // fresh lookup, not from the card's displayName.
  function startChat({ userId }: PersonCard) {
    setPicking(false);
    openDirectChat(navigation, userId, resolveChatTitle({ type: "direct" }, lookUpPerson(userId)));
  }

  return (
    <View style={styles.screen}>
      <ScreenHeader
        title={t("chats.title")}
        search={search.field}
        right={
          <View style={styles.buttons}>
            <HeaderButton Icon={IconSearch} label={t("chats.search.open")} onPress={search.open} />
            {canWrite && (
              <HeaderButton Icon={IconPlus} label={t("chats.menu.open")} onPress={() => setMenuOpen(true)} />
            )}
            {/* Otherwise the search would move away from under a finger once that button comes. */}
            {e2eeState === "unknown" && <View style={styles.buttonToCome} />}
          </View>
        }
      />
      {search.query === undefined && (
        <>
          <StorageBanner />
          <IncomingHistoryBanner />
          <ActivationBanner />
          <BackupBanner />
        </>
      )}
      <ChatList
        tabs={CHAT_LIST_TABS}
        headerSearch={{ query: search.query, onPressContact: startChat }}
        onPressChat={({ id }, title) => navigation.navigate("ChatThread", { conversationId: id, title })}
        // The server could neither pin nor delete a chat that it has not made yet.
        onLongPressChat={(chat) => {
          // For a chat with a draft peer heldChat stays as it was, so a long press opens no menu.
          if (!draftPeerOf(chat.id)) setHeldChat(chat);
        }}
        ListEmptyComponent={canWrite ? <NoChats onNewChat={pickContact} /> : null}
      />
      <CreateMenu visible={isMenuOpen} onClose={() => setMenuOpen(false)} onNewChat={pickContact} />
      <HeldChatMenu chat={heldChat} onClose={() => setHeldChat(undefined)} />
      <TitledModal visible={isPicking} title={t("chats.pickContact")} onClose={() => setPicking(false)}>
        <ContactPicker cards={contacts} onPress={startChat} />
      </TitledModal>
    </View>
  );
}

/**
 * The button shows only an icon, so the label is what a screen reader has to go by.
 */
function HeaderButton({ Icon, label, onPress }: { Icon: IconComponent; label: string; onPress(): void }) {
  const { colors } = useTheme();
  return (
    <IconButton
      round
      tone="neutral"
      size={BUTTON_SIZE}
      icon={<Icon color={colors.ink} size={20} />}
      accessibilityLabel={label}
      onPress={onPress}
    />
  );
}

/**
 * Used only when this device can write, since its button starts a new chat.
 */
function NoChats({ onNewChat }: { onNewChat(): void }) {
  const { colors } = useTheme();
  return (
    <EmptyState
      icon={<IconChat color={colors.brand} size={30} />}
      title={t("chats.empty")}
      hint={t("chats.emptyHint")}
      primaryAction={<PrimaryButton title={t("chats.newChat")} onPress={onNewChat} />}
    />
  );
}

/**
 * The placeholder needs just a width: as a child of the buttons row it gets the same gap as a real
 * button.
 */
const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  buttons: { flexDirection: "row", gap: spacing.sm },
  buttonToCome: { width: BUTTON_SIZE },
}));
