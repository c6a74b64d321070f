/*
 * Turns one message item into a bubble, wrapped in a checkbox row while selecting and otherwise in
 * a labelled group that notes where a press began. What it shows comes from two sides: the props,
 * which `showsTheSame` compares to skip needless draws, and the reactions store, to which the row
 * subscribes by itself. Handlers read `actions.current` only when they run, so a row that was not
 * drawn again still calls the latest actions.
 */
import { memo, useRef } from "react";
import { useReactionsStore } from "../../chatdata/chatData";
import type { ChatMessage } from "../../chatdata/model/message";
import { allReactors, summarizeReactions } from "../../chatdata/reactions/reactionRules";
import type { StatusGlyph } from "../../chatdata/thread/statusGlyph";
import { itemMessage, itemMessages, type MessageItem } from "../../chatdata/thread/threadLookup";
import { t } from "../../foundation/i18n/translate";
import { View } from "../../foundation/trackedToolkit";
import { roomierEdgeOf } from "../../platform/deskInput";
import { shallow, useShallow } from "../../platform/store";
import { MessageBubble } from "../../rendering/bubbles/MessageBubble";
import { forwardPreviewOf, replyPreviewOf } from "./rowPreviews";
import { reactionRowsOf, reactionTarget } from "./rowRules";
import { SelectableRow, type Selection } from "./SelectableRow";
import type { RowSetting } from "./threadRows";

interface ThreadRowProps {
  item: MessageItem;
  setting: RowSetting;
  status?: StatusGlyph;
  /** The target of the message's reply, when it is loaded. */
  replied?: ChatMessage;
  veiled: boolean;
  /** Only in selection mode. */
  selection?: Selection;
}

export const ThreadRow = memo(function ThreadRow(props: ThreadRowProps) {
  const { item, setting, status, replied, veiled, selection } = props;
  const { self, inGroup, authorName, actions } = setting;
  const message = itemMessage(item);
  const messages = itemMessages(item);
  // Collages and deleted messages leave this undefined, and with it both the reply quote and the
  // forward label.
  const single = item.type === "msg" && !message.deleted ? message : undefined;
  const reactions = useRowReactions(message, messages, setting);
  // A ref, since noting a press must not draw the row again. A pointer or key going down writes it
  // before `openMenu` reads it.
  const touchY = useRef(0);

  const mine = message.senderId === self.id;
  const author = { id: message.senderId, name: authorName(message.senderId) };
  const openMenu = (target: ChatMessage) => actions.current.openMessageMenu(target, touchY.current);

  const bubble = (
    <MessageBubble
      {...reactions}
      message={message}
      collage={item.type === "collage" ? item.ms : undefined}
      mine={mine}
      statusGlyph={status}
      sender={inGroup && !mine ? author : undefined}
      author={author}
      self={self}
      authorName={author.name}
      inGroup={inGroup}
      highlight={setting.searchTerms}
      firstOfRun={item.firstOfRun}
      lastOfRun={item.lastOfRun}
      continued={item.continued}
      replyPreview={single?.replyTo && replyPreviewOf(single.replyTo, replied, setting)}
      forwardPreview={single?.forwardedFrom && forwardPreviewOf(single.forwardedFrom, setting)}
      veiled={veiled}
      onRevealVeil={() => setting.reveal(messages)}
      onLongPress={() => openMenu(message)}
      onLongPressMessage={openMenu}
      onOpenMedia={(target) => actions.current.openMedia(target)}
      onMentionPress={(userId) => actions.current.openUser(userId)}
      onRetrySend={(target) => actions.current.retrySend(target)}
      onCancelSend={(target) => actions.current.cancelSend(target)}
    />
  );

  // Even "unselectable" is a truthy string, so such a row is still wrapped, and its bubble does
  // not react.
  if (selection) {
    return (
      <SelectableRow selection={selection} onToggle={() => actions.current.toggleForwardSelection(messages)}>
        {bubble}
      </SelectableRow>
    );
  }
  return (
    <View
      testID="message-row"
      role="group"
      aria-label={mine ? t("chats.console.you") : author.name}
      onPointerDown={({ nativeEvent }) => {
        touchY.current = nativeEvent.pageY;
      }}
      onKeyDownCapture={(event) => {
        // A key press carries no `pageY`, so a height is derived from the event. The capture phase
        // runs this before handlers further in can open the menu.
        touchY.current = roomierEdgeOf(event);
      }}
    >
      {bubble}
    </View>
  );
}, showsTheSame);

/** Items and status records are built anew whenever anything in the window changes. */
function showsTheSame(before: ThreadRowProps, after: ThreadRowProps): boolean {
  // A prop missing from this list can change without the row being drawn. Messages are spread, so
  // they count by identity and number: an album growing from three photos to four goes from 12
  // entries to 13 and is drawn again.
  const comparable = ({ item, setting, status, replied, veiled, selection }: ThreadRowProps) => [
    ...[setting, status?.glyph, status?.read, replied, veiled, selection],
    ...[item.firstOfRun, item.lastOfRun, item.continued, ...itemMessages(item)],
  ];
  return shallow(comparable(before), comparable(after));
}

function useRowReactions(
  { conversationId }: ChatMessage,
  messages: readonly ChatMessage[],
  setting: RowSetting,
) {
  const { self, readOnly, authorName, actions } = setting;
  // `reactionRowsOf` builds a new array at each call. The shallow comparison keeps the old one
  // while its entries are the same, so a reaction on another row does not draw this one.
  const rows = useReactionsStore(
    useShallow(({ byConv }) => reactionRowsOf(byConv[conversationId], messages)),
  );
  const chips = summarizeReactions(rows, self.id);

  function react(emoji: string) {
    // With an own 👍 on just the first photo of an album, the target is that photo; with none, it
    // is the last.
    const target = reactionTarget(messages, rows, self.id, emoji);
    if (target) actions.current.react(target, emoji);
  }

  return {
    reactions: chips,
    // The user's real name is used here, because the avatar draws its initials and those of "You" would be
    // wrong.
    reactorName: (userId: string) => (userId === self.id ? self.name : authorName(userId)),
    onReactionPress: readOnly ? undefined : react,
    onReactionLongPress: (emoji: string) =>
      actions.current.showReactors(allReactors(chips.filter((chip) => chip.emoji === emoji))),
    onReactionMore: () => actions.current.showReactors(allReactors(chips)),
  };
}
