/*
 * Builds the two menus of a chat list: a dropdown for starting chats, and a sheet of actions for
 * one held chat. Both pass their actions through `closingFirst` together with `onClose`. Neither
 * keeps state of its own: the caller shows the dropdown by `visible` and the sheet by handing it a
 * chat.
 */
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { t } from "../../../foundation/i18n/translate";
import { useMainNavigation } from "../../../routes/routes";
import { usePageColumn } from "../../../uikit/frames/pageColumn";
import { DropdownMenu } from "../../../uikit/modals/DropdownMenu";
import { MessageActionSheet } from "../../../uikit/modals/MessageActionSheet";
import { closingFirst, type SheetAction, SheetItem } from "../../../uikit/modals/SheetItem";
import { IconLink, IconPin, IconTrash, IconUserPlus, IconUsers } from "../../../uikit/UiKit";
import { confirmDeleteChat, setChatPinned } from "../../actions/chatCommands";

interface CreateMenuProps {
  visible: boolean;
  onClose(): void;
  onNewChat(): void;
}

export function CreateMenu({ visible, onClose, onNewChat }: CreateMenuProps) {
  const navigation = useMainNavigation();
  const items = closingFirst(onClose, [
    { label: t("chats.newChat"), Icon: IconUserPlus, onPress: onNewChat },
    { label: t("chats.newGroup"), Icon: IconUsers, onPress: () => navigation.navigate("CreateGroup") },
    { label: t("chats.joinByLink"), Icon: IconLink, onPress: () => navigation.navigate("JoinGroup") },
  ]);
  return (
    <DropdownMenu visible={visible} onClose={onClose} margin={usePageColumn().margin}>
      {items.map((item) => (
        <SheetItem key={item.label} {...item} />
      ))}
    </DropdownMenu>
  );
}

/** `chat` is the conversation as it was when the finger came to rest on it. */
export function HeldChatMenu({ chat, onClose }: { chat: ConversationMeta | undefined; onClose(): void }) {
  // Without a chat the actions are empty and the sheet is hidden, so the caller closes it by
  // clearing `chat`.
  const items = closingFirst(onClose, chat ? chatMenu(chat) : []);
  return <MessageActionSheet visible={chat !== undefined} items={items} onClose={onClose} />;
}

function chatMenu({ id, pinnedAt }: ConversationMeta): SheetAction[] {
  // Only `undefined` means unpinned; a `pinnedAt` of 0 would still count as pinned.
  const isPinned = pinnedAt !== undefined;
  return [
    {
      label: isPinned ? t("chats.pin.unpin") : t("chats.pin.pin"),
      Icon: IconPin,
      // The new value comes from the held snapshot, so a chat that was pinned then gets `false`,
      // whatever has happened to its pin since.
      onPress: () => setChatPinned(id, !isPinned),
    },
    {
      label: t("chats.menu.deleteChat"),
      Icon: IconTrash,
      destructive: true,
      onPress: () => confirmDeleteChat(id),
    },
  ];
}
