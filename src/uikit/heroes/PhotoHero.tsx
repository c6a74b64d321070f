/*
 * Shows a photo with a title and up to two more lines over its lower part, and a shade behind them
 * to keep them apart from the picture. The caption is measured after layout, and its height sets
 * that of the shade and is passed on to the parent.
 */
import { type ReactNode, useState } from "react";
import { fontSize, fontWeight, letterSpacing, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Image, StyleSheet, Text, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { usePageColumn } from "../frames/pageColumn";
import { PhotoShade } from "./PhotoShade";

interface PhotoHeroProps {
  uri: string;
  onError?(): unknown;
  title: string;
  subtitle?: string;
  note?: string;
  /** A round button of 56, which hangs half over the lower edge. */
  action?: ReactNode;
  /**
   * Called on the caption's first layout and again when that layout changes, for example when the
   * title wraps to a second line.
   */
  onCaptionHeight?(height: number): unknown;
}

const HEIGHT_TO_WIDTH = 0.9;
/** In a window that is wider than high, the photo would push its own caption off the screen. */
const MAX_SHARE_OF_WINDOW = 0.6;

export function PhotoHero({ uri, onError, title, subtitle, note, action, onCaptionHeight }: PhotoHeroProps) {
  const styles = useStyles();
  // Zero until the first layout, so the shade starts out just as high as the margin below the
  // caption.
  const [captionHeight, setCaptionHeight] = useState(0);
  const window = useWindowDimensions();
  const { width } = usePageColumn();
  // In a window 400 wide and 800 high the width decides: 360 against 480. At 800 by 400 the column
  // is 640 wide, which would give 576, so the window's limit of 240 applies.
  const height = Math.round(Math.min(width * HEIGHT_TO_WIDTH, window.height * MAX_SHARE_OF_WINDOW));
  return (
    <View style={[styles.box, { height }]}>
      <Image
        aria-hidden
        source={{ uri }}
        resizeMode="cover"
        onError={onError}
        style={StyleSheet.absoluteFill}
      />
      <PhotoShade height={captionHeight + spacing.lg} />
      <View
        style={styles.caption}
        onLayout={({ nativeEvent: { layout } }) => {
          setCaptionHeight(layout.height);
          onCaptionHeight?.(layout.height);
        }}
      >
        <Text accessibilityRole="header" numberOfLines={2} style={styles.title}>
          {title}
        </Text>
        {[subtitle, note].filter(Boolean).map((line, index) => (
          <Text key={index} numberOfLines={1} style={styles.line}>
            {line}
          </Text>
        ))}
      </View>
      {action ? <View style={styles.action}>{action}</View> : null}
    </View>
  );
}

/**
 * The caption ends 96 short of the right edge to leave room for the action, and -28 is half of the
 * button's 56. The caption takes no touches, so they reach what lies beneath.
 */
const useStyles = makeStyles(({ colors }) => ({
  // Above what follows, or that would cover the overhanging action.
  box: { alignSelf: "stretch", zIndex: 1, backgroundColor: colors.surfaceMuted },
  caption: { position: "absolute", left: spacing.lg, right: 96, bottom: spacing.lg, pointerEvents: "none" },
  title: {
    color: colors.onHero,
    fontSize: fontSize.xl,
    lineHeight: lineHeight.xl,
    fontWeight: fontWeight.bold,
    letterSpacing: letterSpacing.tight,
    textAlign: "left",
  },
  line: {
    color: colors.onHeroMuted,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.medium,
  },
  action: { position: "absolute", right: spacing.lg, bottom: -28 },
}));
