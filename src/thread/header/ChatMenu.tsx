/*
 * Offers the actions for an open chat and hosts the mute and streak sheets that follow from two of
 * them. Which of the three is visible is kept in the thread's overlay store, where one name at a
 * time is shown. Most items close the menu and then act, while the two that lead to a sheet simply
 * open it under its own name. The sheets stand beside the menu, not inside it, so they remain when
 * it closes.
 */
import { confirmBlockUser } from "../../chats/actions/blockConfirm";
import { chatActions } from "../../chats/actions/chatActions";
import { confirmDeleteChat, setChatMute, setChatPinned } from "../../chats/actions/chatCommands";
import { MuteSheet } from "../../chats/actions/MuteSheet";
import { isMuted, type MuteOption } from "../../chats/actions/mute";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { useMainNavigation } from "../../routes/routes";
import { useStreaksEnabled } from "../../session/config/appConfigStore";
import { lazyComponent } from "../../uikit/lazy/lazyComponent";
import { DropdownMenu } from "../../uikit/modals/DropdownMenu";
import { SheetItem } from "../../uikit/modals/SheetItem";
import {
  IconBell,
  IconBellOff,
  IconBlock,
  IconEraser,
  IconInfo,
  IconPin,
  IconSearch,
  IconStreak,
  IconTrash,
} from "../../uikit/UiKit";
import type { Thread } from "../conversation/useThread";
import { useOverlay } from "../frame/overlayStore";

/**
 * The sheet's module is loaded through a dynamic import instead of together with the menu.
 */
const ThreadStreakSheet = lazyComponent(
  async () => (await import("./ThreadStreakSheet")).ThreadStreakSheet,
  (props) => props.onClose(),
);

/** The menu behind the header's "more" button, and the sheets that it opens. */
export function ChatMenu({ thread, onSearch }: { thread: Thread; onSearch(): void }) {
  const { meta, isGroup, peerDeleted, overlays } = thread;
  const navigation = useMainNavigation();
  const { visible, close, closing } = useOverlay(overlays, "chatMenu");
  const hasStreaks = useStreaksEnabled();

  const { id, peerUserId } = meta;
  // Read without subscribing, as the function stays the same for the life of the store. Opening
  // "mute" or "streak" replaces "chatMenu" as the shown name, so those items need no `closing`
  // around them.
  const { open } = overlays.getState();
  // The menu item shows the opposite action and passes the negated value: a pinned chat offers to
  // unpin and sends false.
  const pinned = Boolean(meta.pinnedAt);

  return (
    <>
      <DropdownMenu visible={visible} onClose={close}>
        {isGroup && (
          <SheetItem
            label={t("chats.groupInfo")}
            Icon={IconInfo}
            onPress={closing(() => navigation.navigate("GroupInfo", { conversationId: id }))}
          />
        )}
        {peerUserId && !peerDeleted && (
          <SheetItem
            label={t("chats.menu.block")}
            Icon={IconBlock}
            destructive
            onPress={closing(() => confirmBlockUser(peerUserId))}
          />
        )}
        <SheetItem label={t("chats.search.menu")} Icon={IconSearch} onPress={closing(onSearch)} />
        {isMuted(meta.muteUntil) ? (
          <SheetItem
            label={t("chats.mute.unmute")}
            Icon={IconBell}
            onPress={closing(() => setChatMute(id, null))}
          />
        ) : (
          <SheetItem label={t("chats.mute.menu")} Icon={IconBellOff} onPress={() => open("mute")} />
        )}
        <SheetItem
          label={t(pinned ? "chats.pin.unpin" : "chats.pin.pin")}
          Icon={IconPin}
          onPress={closing(() => setChatPinned(id, !pinned))}
        />
        {hasStreaks && !peerDeleted && (
          <SheetItem label={t("streak.menu")} Icon={IconStreak} onPress={() => open("streak")} />
        )}
        <SheetItem
          label={t("chats.menu.clearChat")}
          Icon={IconEraser}
          onPress={closing(() => confirmClearChat(id))}
        />
        <SheetItem
          label={t("chats.menu.deleteChat")}
          Icon={IconTrash}
          destructive
          onPress={closing(() => confirmDeleteChat(id))}
        />
      </DropdownMenu>
      {hasStreaks && <StreakChoice thread={thread} />}
      <MuteChoice thread={thread} />
    </>
  );
}

/**
 * Nothing is cleared until the second button is pressed; cancelling has no handler and just
 * dismisses the alert. The clearing is started without waiting for it.
 */
function confirmClearChat(conversationId: string): void {
  Alert.alert(t("chats.clearConfirm.title"), t("chats.clearConfirm.body"), [
    { text: t("chats.deleteConfirm.cancel"), style: "cancel" },
    { text: t("chats.clearConfirm.ok"), onPress: () => void chatActions.clearHistory(conversationId) },
  ]);
}

/**
 * Subscribes to the store under its own name, "mute". The sheet stays mounted and is told whether
 * it is visible, unlike the streak sheet.
 */
function MuteChoice({ thread: { meta, overlays } }: { thread: Thread }) {
  const { visible, close, closing } = useOverlay(overlays, "mute");
  // Picking an option closes the sheet first and then mutes this chat with it. Closing without a
  // pick leaves the setting as it was.
  const mute = closing((option: MuteOption) => setChatMute(meta.id, option));
  return <MuteSheet visible={visible} onClose={close} onPick={mute} />;
}

/**
 * Mounts the sheet only while it is shown, so its module is not needed before the first opening
 * and its local state starts afresh each time.
 */
function StreakChoice({ thread }: { thread: Thread }) {
  const { visible, close } = useOverlay(thread.overlays, "streak");
  return visible && <ThreadStreakSheet thread={thread} onClose={close} />;
}
