/*
 * Completes the plain avatar with what the stores know of a user: the picture id, deletion,
 * presence and mood. The picture with its dot is built first, then wrapped in the mood overlay if
 * there is a mood to show, and last in a button if it can be pressed. An id given by the caller
 * also flows back into the directory. A deleted user gets neither dot nor mood.
 */
import { useEffect, useId } from "react";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { usePresenceStore } from "../../chatdata/directory/presenceStore";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, View } from "../../foundation/trackedToolkit";
import { useAuthStore } from "../../session/account/authStore";
import { MOOD_BADGE_MIN_SIZE, satelliteAtCorner } from "../moods/badgeLayout";
import { MoodHeroOverlay } from "../moods/MoodHeroOverlay";
import { useShownMood } from "../moods/useShownMood";
import { Avatar, DEFAULT_AVATAR_SIZE } from "./Avatar";
import { OnlineDot } from "./OnlineDot";

export interface UserAvatarProps {
  userId: string | null | undefined;
  name: string;
  size?: number;
  /** A given id, even null, wins over the directory's, and is also written to the directory. */
  avatarId?: string | null;
  ringColor?: string;
  showOnline?: boolean;
  /** The colour behind the avatar, which sets off the online dot and the mood. */
  onlineRingColor?: string;
  showMood?: boolean;
  onPress?(): void;
}

export function UserAvatar({
  userId,
  name,
  size = DEFAULT_AVATAR_SIZE,
  avatarId,
  ringColor,
  showOnline = false,
  onlineRingColor,
  showMood = false,
  onPress,
}: UserAvatarProps) {
  const { colors } = useTheme();
  // A list calls the user "You", but the initials and the colour are those of the own name.
  const ownName = useAuthStore(({ user }) => (user && user.id === userId ? user.displayName : undefined));
  // Ties the button's description to the dot, and is referred to only while the dot is drawn.
  const dotId = useId();
  const entry = useUserDirectoryStore(({ byId }) => selectDirectoryEntry(byId, userId));
  const isDeleted = entry?.isDeleted === true;
  const isOnline = usePresenceStore(
    (presence) => showOnline && !isDeleted && !!userId && presence.isOnline(userId),
  );
  // Passing null switches the mood off for a deleted user, for an avatar below the minimum size,
  // or where it was not asked for.
  const { mood, hideMood } = useShownMood(
    userId,
    showMood && !isDeleted && size >= MOOD_BADGE_MIN_SIZE ? entry?.mood : null,
  );

  useEffect(() => {
    // An omitted avatarId is passed on as undefined, which is not the same as null for a user
    // without a picture.
    if (userId) useUserDirectoryStore.getState().remember(userId, avatarId);
  }, [userId, avatarId]);

  // The dot's ring and the mood share this colour, so both look cut out of what lies behind the
  // avatar.
  const backdrop = onlineRingColor ?? colors.surface;
  const picture = (
    <View style={{ width: size, height: size }}>
      <Avatar
        name={ownName || name}
        userId={userId}
        avatarId={avatarId === undefined ? entry?.avatarId : avatarId}
        size={size}
        ringColor={ringColor}
        fallback={isDeleted ? "deleted" : "initials"}
      />
      {isOnline && (
        // A button is named by its picture alone, and described by the dot.
        <View id={dotId} aria-hidden={onPress && true} style={StyleSheet.absoluteFill}>
          <OnlineDot avatarSize={size} ringColor={backdrop} />
        </View>
      )}
    </View>
  );
  // The overlay calls hideMood when the mood's picture cannot be had, after which the bare picture
  // is drawn.
  const avatar =
    userId && mood ? (
      <MoodHeroOverlay
        compact
        userId={userId}
        name={name}
        mood={mood}
        avatarSize={size}
        anchor={satelliteAtCorner}
        backgroundColor={backdrop}
        onUnavailable={hideMood}
      >
        {picture}
      </MoodHeroOverlay>
    ) : (
      picture
    );

  // Without a handler there is no button, so a surrounding row can take the press itself.
  if (!onPress) return avatar;
  return (
    <Pressable
      accessibilityRole="button"
      aria-describedby={isOnline ? dotId : undefined}
      hitSlop={4}
      onPress={onPress}
      style={({ pressed }) => pressed && { opacity: 0.6 }}
    >
      {avatar}
    </Pressable>
  );
}
