/*
 * Lays out the middle of the thread header: avatar, name, optional streak badge and mute bell,
 * with a subtitle beneath. Everything arrives ready through props, and the whole block is one
 * pressable, disabled when no onPress is given. The selection count shares the name's text style,
 * so both kinds of title look alike.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, useTheme, useVariant } from "../../foundation/theme";
import { Pressable, Text, View } from "../../foundation/trackedToolkit";
import { ConnectingTitle, IconBellOff } from "../../uikit/UiKit";

export const THREAD_HEADER_TITLE_H = 54;
export const THREAD_HEADER_AVATAR = 42;
/**
 * Caps both the name column and the selection count; each text is held to one line, so longer ones
 * are cut.
 */
const TEXT_MAX_WIDTH = 220;

/**
 * onlineColor names a key of the theme colours, and "as const" keeps it a literal so that the
 * lookup type-checks. In console a subtitle "5 members" reads "· 5 members" and turns cta when
 * online; in zuna it stays muted either way.
 */
const SUBTITLE_LOOKS = {
  zuna: { prefix: "", onlineColor: "muted" },
  console: { prefix: "· ", onlineColor: "cta" },
} as const;

interface ThreadHeaderTitleProps {
  title: string;
  avatar: ReactNode;
  /**
   * Null, undefined and an empty string all drop the second line, prefix included.
   */
  subtitle?: string | null;
  subtitleOnline?: boolean;
  muted: boolean;
  connecting: boolean;
  streakBadge?: ReactNode;
  onPress?(): void;
}

export function ThreadHeaderTitle(props: ThreadHeaderTitleProps) {
  const { title, avatar, subtitle, subtitleOnline, muted, connecting, streakBadge, onPress } = props;
  const { colors } = useTheme();
  const styles = useStyles();
  const { prefix, onlineColor } = useVariant(SUBTITLE_LOOKS);
  return (
    <ConnectingTitle variant="inline" height={THREAD_HEADER_TITLE_H} title={title} connecting={connecting}>
      {/* A link, since the streak's button may stand inside and buttons do not nest. */}
      <Pressable role="link" testID="thread-title" disabled={!onPress} onPress={onPress} style={styles.block}>
        {/* It would say the name and "online" a second time. */}
        <View aria-hidden>{avatar}</View>
        <View style={styles.texts}>
          <View style={[styles.nameLine, streakBadge ? styles.onBaseline : undefined]}>
            <Text accessibilityRole="header" numberOfLines={1} style={styles.name}>
              {title}
            </Text>
            {streakBadge}
            {muted && (
              <View testID="muted-bell" style={styles.bell}>
                <IconBellOff color={colors.muted} size={14} />
              </View>
            )}
          </View>
          {subtitle ? (
            <Text
              numberOfLines={1}
              style={[styles.subtitle, subtitleOnline && { color: colors[onlineColor] }]}
            >
              {prefix + subtitle}
            </Text>
          ) : null}
        </View>
      </Pressable>
    </ConnectingTitle>
  );
}

/**
 * Stands outside the texts column, so it needs a width cap of its own.
 */
export function SelectionCount({ count }: { count: number }) {
  const styles = useStyles();
  return (
    <Text numberOfLines={1} style={[styles.name, styles.count]}>
      {t("chats.forward.selectedCount", { count })}
    </Text>
  );
}

/**
 * onBaseline replaces the centring of nameLine only when there is a badge, which then sits on the
 * name's baseline; the bell opts out through alignSelf and stays centred. The name may shrink,
 * which leaves room for both.
 */
const useStyles = makeStyles(({ colors }) => ({
  block: {
    flexDirection: "row",
    alignItems: "center",
    minHeight: 44,
    gap: spacing.sm,
    paddingLeft: spacing.sm,
  },
  texts: { flexShrink: 1, maxWidth: TEXT_MAX_WIDTH },
  nameLine: { flexDirection: "row", alignItems: "center", gap: spacing.xs },
  onBaseline: { alignItems: "baseline" },
  name: { flexShrink: 1, color: colors.ink, fontSize: fontSize.md, fontWeight: fontWeight.semibold },
  bell: { alignSelf: "center" },
  subtitle: { color: colors.muted, fontSize: fontSize.xs },
  count: { maxWidth: TEXT_MAX_WIDTH },
}));
