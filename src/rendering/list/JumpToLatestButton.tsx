/*
 * Draws the round button that leads to the newest message, with the unread count on its upper
 * edge. One animated value, `presence`, drives both fade and slide, and the button stays mounted
 * while hidden so that it can also animate out.
 */
import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Animated, Pressable, StyleSheet, View } from "../../foundation/trackedToolkit";
import { between, useAnimatedValue } from "../../uikit/motion/animate";
import { IconChevron, UnreadCount } from "../../uikit/UiKit";

const SIZE = 44;
const SLIDE_POINTS = 16;
const SPRING = { speed: 20, bounciness: 6, useNativeDriver: false };

interface JumpToLatestButtonProps {
  shown: boolean;
  unreadCount: number;
  onPress(): void;
}

export function JumpToLatestButton({ shown, unreadCount, onPress }: JumpToLatestButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  // Starts at 0, so a button that is shown from its first render still springs in.
  const presence = useAnimatedValue(0);

  useEffect(() => {
    const spring = Animated.spring(presence, { ...SPRING, toValue: shown ? 1 : 0 });
    spring.start();
    // Stops the running spring before the next one starts towards the opposite end, and on
    // unmount.
    return () => spring.stop();
  }, [presence, shown]);

  // At presence 0 the button is transparent and 16 points low; at 1 it is opaque and in place.
  const motion = { opacity: presence, transform: [{ translateY: between(presence, SLIDE_POINTS, 0) }] };
  // Transparent is not the same as gone: while hidden, the button must also be kept from touches,
  // the Tab key and screen readers, each by its own prop. The badge ignores touches at all times,
  // so that it does not block the button beneath it.
  return (
    <Animated.View aria-hidden={!shown} style={[styles.corner, !shown && styles.untouchable, motion]}>
      <Pressable
        role="button"
        accessibilityLabel={t("chats.jump.latest")}
        tabIndex={shown ? 0 : -1}
        onPress={onPress}
        style={styles.button}
      >
        <View style={styles.pointingDown}>
          <IconChevron color={colors.brand} size={22} />
        </View>
      </Pressable>
      <View style={[styles.badge, styles.untouchable]}>
        <UnreadCount count={unreadCount} />
      </View>
    </Animated.View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  corner: { position: "absolute", right: spacing.md, bottom: spacing.md, alignItems: "center" },
  untouchable: { pointerEvents: "none" },
  button: {
    width: SIZE,
    height: SIZE,
    alignItems: "center",
    justifyContent: "center",
    borderRadius: SIZE / 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surface,
    boxShadow: "0 1px 4px rgba(0,0,0,0.16)",
  },
  pointingDown: { transform: [{ rotate: "90deg" }] },
  badge: { position: "absolute", top: -spacing.sm },
}));
