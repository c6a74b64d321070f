/*
 * Fills the top bar of a thread according to what the user is doing in it. An open search comes
 * first: it keeps the normal title and reduces the right side to a close button. Otherwise an
 * active selection shows a count and a forward button, and the ordinary state shows name, status
 * and streak beside the call and menu buttons. Search and selection state belong to the caller;
 * the menu and the streak card are opened through the thread's overlay store.
 */
import { useIsConnecting } from "../../chatdata/connection/connectionStore";
import { isMuted, withMuteLine } from "../../chats/actions/mute";
import { ConversationAvatar } from "../../chats/list/ConversationAvatar";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { useStreakKind, useStreakLook } from "../../profile/streaks/streakLook";
import { useMainNavigation } from "../../routes/routes";
import { GlyphButton } from "../../uikit/buttons/GlyphButton";
import { IconClose, IconForward, IconMore } from "../../uikit/UiKit";
import type { ForwardSelection } from "../actions/forwardSelection";
import type { Thread } from "../conversation/useThread";
import type { ThreadSearch } from "../search/useThreadSearch";
import { ThreadCallButton } from "./ThreadCallButton";
import { SelectionCount, THREAD_HEADER_AVATAR, ThreadHeaderTitle } from "./ThreadHeaderTitle";
import { ThreadStreakBadge } from "./ThreadStreakBadge";
import { ThreadHeaderButtons, ThreadTopBar } from "./ThreadTopBar";
import { usePeerOnline, usePeerStatusLine } from "./usePeerStatusLine";

interface ThreadHeaderProps {
  thread: Thread;
  search: ThreadSearch;
  selection: ForwardSelection;
}

const BUTTON_SIZE = 24;

/**
 * The title tests for an open search before it shows the count, in the same precedence as Buttons.
 * Changing one alone could put a count beside the search's close button.
 */
export function ThreadHeader(props: ThreadHeaderProps) {
  const { thread, search, selection } = props;
  const navigation = useMainNavigation();
  return (
    <ThreadTopBar
      title={
        selection.selected && !search.isOpen ? (
          <SelectionCount count={selection.selected.size} />
        ) : (
          <Title thread={thread} />
        )
      }
      right={<Buttons {...props} />}
      onBack={() => navigation.goBack()}
    />
  );
}

function Title({ thread }: { thread: Thread }) {
  const { meta, title, isGroup, peerDeleted, overlays } = thread;
  const navigation = useMainNavigation();
  const connecting = useIsConnecting();
  const streak = useStreakLook(meta, useStreakKind(meta));
  // A deleted peer becomes undefined here, so the status hooks look nothing up and send no request
  // for that account.
  const livePeer = peerDeleted ? undefined : meta.peerUserId;
  const statusLine = usePeerStatusLine(livePeer);
  const online = usePeerOnline(livePeer);

  // A group whose meta carries no members counts as 0 participants.
  const { id: conversationId, peerUserId: userId, members = [], muteUntil } = meta;
  const openGroup = () => navigation.navigate("GroupInfo", { conversationId });
  // Without a peer id the title cannot be pressed. This takes the id from meta, not livePeer, so
  // the card of a deleted peer still opens.
  const openPeer = userId ? () => navigation.navigate("UserCard", { userId }) : undefined;

  return (
    <ThreadHeaderTitle
      title={title}
      subtitle={
        isGroup
          ? withMuteLine(t("chats.participantsCount", { count: members.length }), muteUntil)
          : statusLine
      }
      subtitleOnline={online}
      muted={isMuted(muteUntil)}
      connecting={connecting}
      onPress={isGroup ? openGroup : openPeer}
      avatar={
        <ConversationAvatar
          meta={meta}
          name={title}
          size={THREAD_HEADER_AVATAR}
          streakView={streak?.view}
          ringActive={streak?.ring}
        />
      }
      streakBadge={
        streak?.glyph && (
          <ThreadStreakBadge
            view={streak.view}
            style={meta.streak?.style}
            onPress={() => overlays.getState().open("streak")}
          />
        )
      }
    />
  );
}

function Buttons({ thread, search, selection }: ThreadHeaderProps) {
  const { colors } = useTheme();
  if (search.isOpen) {
    return (
      <GlyphButton
        Icon={IconClose}
        color={colors.ink}
        size={BUTTON_SIZE}
        label={t("common.close")}
        onPress={search.close}
      />
    );
  }
  if (selection.selected) {
    // Selection mode can be on with nothing picked: an empty set is truthy, so the button stays in
    // view, greyed and disabled. With 2 messages picked it takes the brand colour and can be
    // pressed.
    const empty = selection.selected.size === 0;
    return (
      <GlyphButton
        Icon={IconForward}
        color={empty ? colors.muted : colors.brand}
        size={BUTTON_SIZE}
        label={t("chats.actions.forward")}
        disabled={empty}
        onPress={selection.forward}
      />
    );
  }
  // A direct chat without a peer gets neither calls nor a menu. A draft that has a peer passes
  // this test and loses only the menu.
  if (!thread.isGroup && !thread.meta.peerUserId) return null;
  return (
    <ThreadHeaderButtons>
      <ThreadCallButton thread={thread} />
      {!thread.isDraft && (
        <GlyphButton
          Icon={IconMore}
          color={colors.ink}
          size={BUTTON_SIZE}
          label={t("chats.menu.more")}
          onPress={() => thread.overlays.getState().open("chatMenu")}
        />
      )}
    </ThreadHeaderButtons>
  );
}
