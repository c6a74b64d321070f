/*
 * Nests a padded disc, a ring and an avatar, and hides them all from screen readers.
 */
import { type StyleProp, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { Avatar } from "../avatars/Avatar";

export interface MoodBadgeProps {
  userId: string;
  name: string;
  moodId: string;
  /**
   * The outer width, with rim and ring included. A size of 26 with a ring of 2 and a gap of 1.5
   * leaves 26 - 2 * 3.5 = 19 for the avatar.
   */
  size: number;
  ring: number;
  gap: number;
  /**
   * Null makes the ring transparent but keeps its width, so the avatar stays the same size.
   */
  ringColor: string | null;
  backgroundColor: string;
  onUnavailable?(): void;
  style?: StyleProp<ViewStyle>;
}

/** A mood's picture in its coloured ring. Whoever makes it a control also names it. */
export function MoodBadge({
  userId,
  name,
  moodId,
  size,
  ring,
  gap,
  ringColor,
  backgroundColor,
  onUnavailable,
  style,
}: MoodBadgeProps) {
  const borderRadius = size / 2;
  return (
    <View
      style={[{ width: size, height: size, padding: gap, borderRadius, backgroundColor }, style]}
      aria-hidden
    >
      <View style={{ borderWidth: ring, borderColor: ringColor ?? "transparent", borderRadius }}>
        <Avatar
          name={name}
          userId={userId}
          avatarId={moodId}
          size={size - 2 * (ring + gap)}
          fallback="surface"
          onUnavailable={onUnavailable}
        />
      </View>
    </View>
  );
}
