/*
 * Draws one chat in the list: avatar with streak, title, marks, time, preview and unread count.
 * The list passes in what depends on the clock, while the row itself reads the pending count and
 * the wait for a key from their stores, for its own chat alone. Together with `memo` this keeps a
 * change in one chat from redrawing the others. Presses go out through the shared `actions`
 * object.
 */
import { memo } from "react";
import { useChatStore } from "../../../chatdata/chatData";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { statusGlyph, statusLabel } from "../../../chatdata/thread/statusGlyph";
import { usePlaceholderGraceStore } from "../../../engine/protocol/heal/placeholderGraceStore";
import { formatWhenShort } from "../../../foundation/format/dates";
import { t } from "../../../foundation/i18n/translate";
import { avatarSize, fontSize, useTheme } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { useStreakLook } from "../../../profile/streaks/streakLook";
import type { StreakKind } from "../../../uikit/streaks/streakView";
import { IconBellOff, IconPin, IconTicks, UnreadCount } from "../../../uikit/UiKit";
import { isMuted } from "../../actions/mute";
import { ChatPreviewText } from "../ChatPreviewText";
import { ConversationAvatar } from "../ConversationAvatar";
import type { RowActions } from "../listItems";
import { isUnreadEmphasis, peerOf } from "../listRules";
import { RowFrame, rowText } from "./RowFrame";
import { RING_BUMP_SCALE, StreakBump, StreakGlyph } from "./streakParts";

const TICKS_SIZE = 11;
const MARK_SIZE = 15;

/** All but `meta` and `actions` are plain values, so that a new message redraws only its own row. */
interface ChatRowProps {
  /**
   * Compared by identity, so a changed chat must arrive as a new object, and an unchanged one as
   * the same object.
   */
  meta: ConversationMeta;
  title: string;
  now: number;
  streakKind: StreakKind;
  /** Both are undefined outside the pinned block. */
  firstPinned?: boolean;
  lastPinned?: boolean;
  selected?: boolean;
  disabled: boolean;
  picker: boolean;
  /**
   * This must stay the same object between redraws of the list, or every row would be drawn again.
   */
  actions: RowActions;
}

export const ChatRow = memo(function ChatRow(props: ChatRowProps) {
  const {
    meta,
    title,
    now,
    firstPinned: first,
    lastPinned: last = false,
    selected,
    disabled,
    actions,
  } = props;
  const { colors } = useTheme();
  // The selector returns a number, so a pending message in another chat does not redraw this row.
  // With 3 stored unread messages and 2 pending ones the row shows 5.
  const unread = meta.unreadCount + useChatStore((state) => state.pendingIncoming[meta.id] ?? 0);
  // Being listed in the store is enough, whatever is held there. While it lasts, the preview is
  // replaced by "…".
  const awaitsKey = usePlaceholderGraceStore((state) => meta.id in state.conversations);
  const streak = useStreakLook(meta, props.streakKind);

  const muted = isMuted(meta.muteUntil, now);
  // Unread messages in a muted chat are still counted, but do not make the row stand out.
  const emphasised = isUnreadEmphasis(unread, muted);
  // `first` alone tells whether the row is pinned: false still means a place in the block, such as
  // the middle or the end, and only undefined means outside it.
  const block = first === undefined ? undefined : { first, last };
  const plainBackdrop = block ? colors.surface : colors.background;
  // Selection wins over the pinned card's surface. The avatar and the streak glyph get the same
  // colour, so they blend with the row as it is drawn.
  const backdrop = selected ? colors.brandSoft : plainBackdrop;
  // This is undefined for a group as well as for a disabled row, and the avatar then gets no press
  // handler.
  const peer = disabled ? undefined : peerOf(meta);
  // This goes to the streak parts: in a picker they are inert even when the row itself can be
  // pressed.
  const inert = disabled || props.picker;

  return (
    <RowFrame
      testID="chatRow"
      avatar={
        <StreakBump meta={meta} streak={streak} inert={inert} scale={streak?.ring ? RING_BUMP_SCALE : 1}>
          <ConversationAvatar
            meta={meta}
            name={title}
            size={avatarSize.row}
            streakView={streak?.view}
            ringActive={streak?.ring}
            backdrop={backdrop}
            onPress={peer ? () => actions.openUserCard(peer) : undefined}
          />
        </StreakBump>
      }
      title={title}
      afterTitle={
        <>
          {streak?.glyph && (
            <StreakGlyph meta={meta} streak={streak} inert={inert} backdrop={backdrop} actions={actions} />
          )}
          {muted && <Mark Icon={IconBellOff} label={t("chats.marks.muted")} />}
        </>
      }
      beforeTime={<DeliveryStatus meta={meta} />}
      time={formatWhenShort(meta.lastMessageAt, now)}
      emphasised={emphasised}
      block={block}
      selected={selected}
      disabled={disabled}
      onPress={() => actions.openChat(meta, title)}
      onLongPress={() => actions.holdChat(meta)}
    >
      <ChatPreviewText
        preview={awaitsKey ? "…" : meta.lastMessagePreview || t("chats.noMessages")}
        color={emphasised ? colors.inkSecondary : colors.muted}
        leadColor={colors.inkSecondary}
        labelColor={colors.brand}
        style={rowText.preview}
      />
      {meta.pinnedAt !== undefined && <Mark Icon={IconPin} label={t("chats.marks.pinned")} />}
      <UnreadCount count={unread} muted={muted} />
    </RowFrame>
  );
});

/**
 * The icon has no text of its own, so the label is what a screen reader can announce.
 */
function Mark({ Icon, label }: { Icon: typeof IconPin; label: string }) {
  const { colors } = useTheme();
  return (
    <View accessibilityRole="image" accessibilityLabel={label}>
      <Icon size={MARK_SIZE} color={colors.muted} />
    </View>
  );
}

/**
 * `meta` is passed twice: first for the status and time of the last message, then as the marks of
 * how far the peer has received and read. A last message at 10 with `peerReadUpTo` 10 gives two
 * ticks in the read colour.
 */
function DeliveryStatus({ meta }: { meta: ConversationMeta }) {
  const { colors } = useTheme();
  const status = statusGlyph({ status: meta.lastMessageStatus, sentAt: meta.lastMessageAt }, meta);
  // A received message has no delivery mark, so nothing is drawn before the time.
  if (!status) return null;
  // A mark without `ticks`, such as " !" for a failed message, is drawn as text without its
  // leading space.
  const color = status.read ? colors.readTick : colors.muted;
  return (
    <View accessibilityRole="image" accessibilityLabel={statusLabel(status)}>
      {status.ticks ? (
        <IconTicks double={status.ticks === 2} size={TICKS_SIZE} color={color} />
      ) : (
        <Text style={{ color, fontSize: fontSize.xs }}>{status.glyph.trimStart()}</Text>
      )}
    </View>
  );
}
