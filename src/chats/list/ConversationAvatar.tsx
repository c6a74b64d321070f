/*
 * Draws the picture of a conversation, a group's own or the peer's, and puts a streak ring around
 * it when a streak view is given. The backdrop is settled once and handed to both the ring and the
 * picture, so that their edges match what lies behind.
 */
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { useTheme } from "../../foundation/theme";
import type { StreakView } from "../../uikit/streaks/streakView";
import { Avatar, AvatarSlot, StreakRing, UserAvatar } from "../../uikit/UiKit";

interface ConversationAvatarProps {
  meta: Pick<ConversationMeta, "id" | "type" | "peerUserId" | "avatarId">;
  name: string;
  size: number;
  streakView?: StreakView;
  ringActive?: boolean;
  /** The colour behind the avatar, unless that is the theme's background. */
  backdrop?: string;
  showMood?: boolean;
  showOnline?: boolean;
  /** A group's avatar takes no presses. */
  onPress?(): void;
}

export function ConversationAvatar({ streakView, ringActive = false, ...props }: ConversationAvatarProps) {
  const { colors } = useTheme();
  // A row passes its own colour here when it is selected or pinned; otherwise the theme's
  // background applies.
  const backdrop = props.backdrop ?? colors.background;
  const picture = <Picture {...props} backdrop={backdrop} />;
  if (!streakView) return picture;
  return (
    <StreakRing view={streakView} size={props.size} active={ringActive} backdrop={backdrop}>
      {picture}
    </StreakRing>
  );
}

function Picture(props: ConversationAvatarProps) {
  const { meta, name, size, backdrop, showMood = true, showOnline = true, onPress } = props;
  // A group has no single peer, so its own id goes where a person's avatar takes the user id.
  // Mood, online mark and presses belong to the branch for people below.
  if (meta.type === "group") {
    const avatar = <Avatar name={name} userId={meta.id} avatarId={meta.avatarId} size={size} />;
    return showMood ? <AvatarSlot size={size}>{avatar}</AvatarSlot> : avatar;
  }
  return (
    <UserAvatar
      name={name}
      userId={meta.peerUserId}
      size={size}
      showOnline={showOnline}
      onlineRingColor={backdrop}
      showMood={showMood}
      onPress={onPress}
    />
  );
}
