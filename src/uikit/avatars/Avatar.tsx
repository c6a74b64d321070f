/*
 * Draws a round or square picture of a given size, or a coloured disc in its place. The address
 * comes from useAvatarSource, and a picture that fails to load is reported back to it through
 * onError. While there is no address, the fallback decides between initials, an icon and a bare
 * surface. Picture and disc share one shape, so switching between them does not move the layout.
 */
import { useEffect, useEffectEvent } from "react";
import { splitGraphemes } from "../../content/text/graphemes";
import { fontSize, fontWeight, makeStyles, useTheme } from "../../foundation/theme";
import { Image, Text, View } from "../../foundation/trackedToolkit";
import { IconUser } from "../icons/account";
import { avatarColorOf, avatarInitials } from "./monogram";
import { useAvatarSource } from "./useAvatarSource";

export const DEFAULT_AVATAR_SIZE = 40;

export interface AvatarProps {
  name: string;
  /** The owner of the picture: a user, or the conversation of a group. */
  userId?: string | null;
  avatarId?: string | null;
  size?: number;
  ringColor?: string;
  /** What is drawn without a picture. "deleted" never looks for one. */
  fallback?: "initials" | "deleted" | "surface";
  /** Called each time the view is left without a picture, also at its first display. */
  onUnavailable?(): void;
  square?: boolean;
}

export function Avatar({
  name,
  userId,
  avatarId,
  size = DEFAULT_AVATAR_SIZE,
  ringColor,
  fallback = "initials",
  onUnavailable,
  square = false,
}: AvatarProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const { uri, onError } = useAvatarSource(userId, fallback === "deleted" ? null : avatarId, size);

  // An effect event calls the latest callback, so a parent that passes a new function on every
  // render does not trigger another report.
  const reportUnavailable = useEffectEvent(() => onUnavailable?.());
  useEffect(() => {
    if (!uri) reportUnavailable();
  }, [uri]);

  // The ring grows with the avatar but is at least 2 wide: size 40 gives 2, size 96 gives 4.
  const shape = {
    width: size,
    height: size,
    borderRadius: square ? 0 : size / 2,
    ...(ringColor && { borderColor: ringColor, borderWidth: Math.max(2, Math.round(size / 24)) }),
  };
  if (uri) {
    return (
      <Image
        source={{ uri, cache: "force-cache" }}
        style={shape}
        accessibilityLabel={name}
        onError={onError}
      />
    );
  }

  const initials = avatarInitials(name);
  // A table over all three fallbacks; the name chooses a colour only for initials.
  const backgroundColor = {
    initials: avatarColorOf(name, colors.avatars),
    deleted: colors.surfaceMuted,
    surface: colors.surface,
  }[fallback];
  return (
    <View
      style={[styles.disc, shape, { backgroundColor }]}
      accessibilityRole="image"
      accessibilityLabel={name}
    >
      {fallback === "deleted" && <IconUser size={Math.round(size * 0.55)} color={colors.muted} />}
      {fallback === "initials" && (
        <Text
          allowFontScaling={false}
          selectable={false}
          style={[styles.initials, { fontSize: initialsSize(initials, size) }]}
        >
          {initials}
        </Text>
      )}
    </View>
  );
}

/** An emoji is as wide as two letters, and square into its corners. */
function initialsSize(initials: string, discSize: number): number {
  // Regional indicators are the halves of flags, which the pictographic class does not include.
  const hasEmoji = /\p{Extended_Pictographic}|\p{Regional_Indicator}/u.test(initials);
  // Only an emoji beside another grapheme needs the smaller type: at size 40 that is 11, while a
  // lone emoji gets 15 unless the theme's smallest size is larger.
  if (hasEmoji && splitGraphemes(initials).length > 1) return Math.round(discSize * 0.28);
  return Math.max(fontSize.xs, Math.round(discSize * 0.38));
}

const useStyles = makeStyles(({ colors }) => ({
  disc: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
  initials: { color: colors.onAccent, fontWeight: fontWeight.semibold, letterSpacing: 0.5 },
}));
