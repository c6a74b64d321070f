/*
 * Draws the bar for a pinned message: an accent stripe, a pin icon, a title line and a one-line
 * preview. It keeps no state of its own; the caller supplies the texts, handles the tap and
 * decides whether unpinning is offered. The tap area and the unpin button are siblings, so
 * pressing the cross does not also trigger onPress.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { GlyphButton } from "../../uikit/buttons/GlyphButton";
import { IconClose, IconPin } from "../../uikit/UiKit";

interface PinnedMessageBarProps {
  title: string;
  preview: string;
  /**
   * Null leaves the title alone. Otherwise the two are joined: "Pinned" with "2 of 3" reads
   * "Pinned · 2 of 3".
   */
  position: string | null;
  onPress(): void;
  /**
   * Leaving it out removes the cross altogether; there is no disabled form.
   */
  onUnpin?(): void;
}

export function PinnedMessageBar({ title, preview, position, onPress, onUnpin }: PinnedMessageBarProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.bar}>
      <Pressable
        accessibilityRole="button"
        testID="pinned-bar"
        onPress={onPress}
        style={({ pressed }) => [styles.body, pressed && styles.pressed]}
      >
        <View style={styles.accent} />
        <IconPin color={colors.brand} size={16} />
        <View style={styles.texts}>
          <Text numberOfLines={1} style={styles.title}>
            {position ? `${title} · ${position}` : title}
          </Text>
          <Text numberOfLines={1} style={styles.preview}>
            {preview}
          </Text>
        </View>
      </Pressable>
      {onUnpin && (
        <GlyphButton
          Icon={IconClose}
          color={colors.muted}
          size={18}
          hitSlop={8}
          label={t("chats.pinned.unpin")}
          onPress={onUnpin}
        />
      )}
    </View>
  );
}

/**
 * The body takes the width that the cross leaves, and texts does the same within the body, which
 * gives long lines a bound to be cut at. The accent stretches to the height of the body's content
 * while the icon stays centred.
 */
const useStyles = makeStyles(({ colors }) => ({
  bar: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  body: { flex: 1, flexDirection: "row", alignItems: "center", gap: spacing.sm, paddingVertical: 6 },
  pressed: { opacity: 0.6 },
  accent: { alignSelf: "stretch", width: 3, borderRadius: 1.5, backgroundColor: colors.brand },
  texts: { flex: 1 },
  title: {
    color: colors.brand,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
    fontWeight: fontWeight.semibold,
  },
  preview: { color: colors.ink, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
}));
