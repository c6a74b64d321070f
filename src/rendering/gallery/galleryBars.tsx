/*
 * Provides the two bars laid over the gallery's pages: a top one with the heading between two
 * buttons, and a bottom one that frames whatever it is given. Both take the safe area into their
 * padding, so their background reaches the screen's edge while their content keeps clear of it.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { GlyphButton } from "../../uikit/buttons/GlyphButton";
import { IconClose, IconMore } from "../../uikit/UiKit";

interface TopBarProps {
  /** Absent until the message is loaded, and with it the actions. */
  heading: { author: string; subtitle: string } | undefined;
  onClose(): void;
  onMenu(): void;
}

/**
 * Without a heading the bar keeps its height and can still close the gallery, but the menu button
 * is muted and disabled. A long subtitle shrinks to 70 percent at most before it is cut.
 */
export function GalleryTopBar({ heading, onClose, onMenu }: TopBarProps) {
  const styles = useStyles();
  const { ink, inkMuted } = useTheme().colors.gallery;
  return (
    <View style={[styles.bar, styles.top, { paddingTop: useSafeAreaInsets().top }]}>
      <GlyphButton Icon={IconClose} label={t("common.close")} color={ink} size={26} onPress={onClose} />
      <View style={styles.heading}>
        <Text numberOfLines={1} style={styles.author}>
          {heading?.author}
        </Text>
        <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7} style={styles.subtitle}>
          {heading?.subtitle}
        </Text>
      </View>
      <GlyphButton
        Icon={IconMore}
        label={t("gallery.menu")}
        color={heading ? ink : inkMuted}
        size={24}
        disabled={!heading}
        onPress={onMenu}
      />
    </View>
  );
}

export function GalleryBottomBar({ children }: { children: ReactNode }) {
  const styles = useStyles();
  const { left, right, bottom } = useSafeAreaInsets();
  // The bottom inset is added to the usual spacing, so a gap remains on screens where the inset is
  // 0.
  const padding = { paddingLeft: left, paddingRight: right, paddingBottom: bottom + spacing.sm };
  return <View style={[styles.bar, styles.bottom, padding]}>{children}</View>;
}

/**
 * The minimum height of the heading keeps the bar from jumping when the author and subtitle
 * arrive.
 */
const useStyles = makeStyles(({ colors: { gallery } }) => ({
  bar: { position: "absolute", left: 0, right: 0, backgroundColor: gallery.bar },
  top: { top: 0, flexDirection: "row", alignItems: "center", gap: spacing.lg, paddingHorizontal: spacing.lg },
  bottom: { bottom: 0, gap: spacing.sm, paddingTop: spacing.sm },
  heading: { flex: 1, minHeight: 56, justifyContent: "center" },
  author: { color: gallery.ink, fontSize: fontSize.md, fontWeight: fontWeight.semibold },
  subtitle: { color: gallery.inkMuted, fontSize: fontSize.sm },
}));
