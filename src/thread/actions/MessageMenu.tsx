/*
 * Builds the menu for one message from what the overlay store holds under "messageMenu": the
 * message and the height of the touch. The rules in messageMenuEntries decide which entries appear
 * and in what order, and a table of actions supplies label, icon and handler for each. The
 * handlers lead on to the draft, to other overlays, to the pins, to the forward selection or to
 * message commands. Where reactions are allowed, a quick reaction bar is put above the entries.
 */
import { useReactionsStore } from "../../chatdata/chatData";
import type { ChatMessage } from "../../chatdata/model/message";
import { canReact, myReactionSet, reactionKey } from "../../chatdata/reactions/reactionRules";
import { findMessageByAddress } from "../../chatdata/thread/threadLookup";
import { deleteMessageForAll, deleteMessageForMe } from "../../chats/actions/chatCommands";
import { isAllowedInThread } from "../../chats/actions/messageRules";
import { t } from "../../foundation/i18n/translate";
import { ReactionBar } from "../../rendering/reactions/ReactionBar";
import { useMyUserId } from "../../session/account/myUserId";
import type { SheetAction } from "../../uikit/modals/SheetItem";
import {
  IconClose,
  IconCopy,
  IconFlag,
  IconForward,
  IconPencil,
  IconPin,
  IconRefresh,
  IconReply,
  IconTicks,
  IconTrash,
} from "../../uikit/UiKit";
import type { Thread } from "../conversation/useThread";
import { useOverlay } from "../frame/overlayStore";
import { cancelSend, retrySend } from "../sending/unsentMessages";
import { MessageActionMenu } from "./MessageActionMenu";
import { copyCoords, copyText, react, requestAgain } from "./messageCommands";
import { type MessageMenuEntry, messageMenuEntries } from "./messageMenuRules";
import type { PinActions } from "./usePinActions";

interface MessageMenuProps {
  thread: Thread;
  messages: readonly ChatMessage[];
  pins: PinActions;
  onForward(message: ChatMessage): void;
}

/**
 * The hooks run before the check for a subject, because React needs them in the same order whether
 * or not a menu is open.
 */
export function MessageMenu(props: MessageMenuProps) {
  const { thread, messages, pins } = props;
  const { visible, subject, close, closing } = useOverlay(thread.overlays, "messageMenu");
  const myUserId = useMyUserId();
  if (!subject) return null;

  // The message may be delivered, edited or deleted while its menu is open.
  const { senderId, msgId } = subject.message;
  // The current version is looked up by sender and msgId on each render, so the entries follow its
  // changes. If the list no longer holds the message, the copy taken when the menu opened is used
  // instead.
  const message = findMessageByAddress(messages, senderId, msgId) ?? subject.message;
  // Actions are built for all entries, even those that do not apply; the list of entries then
  // picks from them.
  const actions = actionsOn(message, props);
  const entries = messageMenuEntries(message, {
    myUserId,
    inGroup: thread.isGroup,
    readOnly: thread.readOnly,
    pin: pins.stateOf(message),
  });

  // Handlers are wrapped in closing here, in one place, because the card does not close itself
  // when an item is pressed. The entry "reply", for example, takes its label and icon from
  // actions.reply and only has its onPress replaced. If reactions are not allowed the header is
  // false, which the card treats as no header. The handler for more reactions is not wrapped; it
  // opens the picker in the same overlay store.
  return (
    <MessageActionMenu
      visible={visible}
      onClose={close}
      anchorY={subject.anchorY}
      mine={senderId === myUserId}
      items={entries.map((entry) => ({ ...actions[entry], onPress: closing(actions[entry].onPress) }))}
      header={
        canReact(message) &&
        isAllowedInThread("react", thread.readOnly) && (
          <QuickReactions
            message={message}
            onPick={closing((emoji: string) => react(thread.meta, message, emoji))}
            onMore={() => thread.overlays.getState().open("reactionPicker", message)}
          />
        )
      }
    />
  );
}

/**
 * As a component of its own it subscribes to the reactions only while the bar is shown.
 */
function QuickReactions({
  message,
  ...handlers
}: {
  message: ChatMessage;
  onPick(emoji: string): void;
  onMore(): void;
}) {
  // A conversation without any entry in the store gives undefined rows instead of failing.
  const rows = useReactionsStore((state) => state.byConv[message.conversationId]?.[reactionKey(message)]);
  return <ReactionBar {...handlers} mine={myReactionSet(rows, useMyUserId())} />;
}

/**
 * The Record type demands an action for each possible entry, so a new entry in the menu rules does
 * not compile until it is added here. Nothing runs while the table is built. The handlers close
 * over the message and list of the current render, so a press acts on the version the menu last
 * showed.
 */
function actionsOn(
  message: ChatMessage,
  { thread: { meta, draft, overlays }, messages, pins, onForward }: MessageMenuProps,
): Record<MessageMenuEntry, SheetAction> {
  // Only functions are taken from the two stores, so a one-time read without a subscription is
  // enough. They are called detached from the state object and must not rely on "this".
  const { startReply, startEdit } = draft.getState();
  const { open } = overlays.getState();
  return {
    reply: action(t("chats.reply.action"), IconReply, () => startReply(message)),
    whoRead: action(t("chats.whoRead"), IconTicks, () => open("readers", message)),
    pin: action(t("chats.pinned.pin"), IconPin, () => pins.pin(message)),
    unpin: action(t("chats.pinned.unpin"), IconPin, () => pins.unpin(message)),
    copy: action(t("chats.actions.copy"), IconCopy, () => copyText(message, messages)),
    copyCoords: action(t("chats.actions.copyCoords"), IconCopy, () => copyCoords(message)),
    forward: action(t("chats.actions.forward"), IconForward, () => onForward(message)),
    edit: action(t("chats.actions.edit"), IconPencil, () => startEdit(message)),
    deleteForAll: destructive(t("chats.actions.deleteForAll"), IconTrash, () =>
      deleteMessageForAll(meta.id, message),
    ),
    retry: action(t("chats.actions.retrySend"), IconRefresh, () => retrySend(message)),
    cancelSend: destructive(t("chats.actions.cancelSend"), IconClose, () => cancelSend(message)),
    requestAgain: action(t("chats.actions.requestAgain"), IconRefresh, () => requestAgain(message)),
    deleteForMe: destructive(t("chats.actions.deleteForMe"), IconTrash, () =>
      deleteMessageForMe(meta.id, message),
    ),
    report: destructive(t("report.action"), IconFlag, () => open("report", message)),
  };
}

/**
 * The return type unknown admits handlers that give back a promise as well as those that return
 * nothing.
 */
function action(label: string, Icon: SheetAction["Icon"], onPress: () => unknown): SheetAction {
  return { label, Icon, onPress };
}

/**
 * Takes its parameters from action, so the two signatures stay in step, and adds just the flag.
 */
function destructive(...parts: Parameters<typeof action>): SheetAction {
  return { ...action(...parts), destructive: true };
}
