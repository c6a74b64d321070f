import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  HERO_TITLE,
  letterSpacing,
  spacing,
  useByScreen,
  useScaledLineHeight,
  useTheme,
  useVariant,
} from "../../foundation/theme";
import { Animated, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { between } from "../motion/animate";
import { useOnOffTransition } from "../motion/useOnOffTransition";
import { JumpingDots } from "./JumpingDots";

interface ConnectingTitleProps {
  title: string;
  connecting?: boolean;
  variant?: "screen" | "inline";
  /** Only the "inline" variant uses this height. */
  height?: number;
  /** Shown in place of the title's text. */
  children?: ReactNode;
}

const CROSS_FADE_MS = 220;
const INLINE_HEIGHT = 34;
/** A long title gets smaller before it gets cut, but not smaller than ordinary text. */
const MIN_TITLE_SIZE = fontSize.md;
const PROMPTS = { zuna: "", console: "> " };

/** A title that slides up and gives way to "Connecting" while there is no connection. */
export function ConnectingTitle({
  title,
  connecting = false,
  variant = "screen",
  height = INLINE_HEIGHT,
  children,
}: ConnectingTitleProps) {
  const { colors } = useTheme();
  const hero = useByScreen(HERO_TITLE);
  const prompt = useVariant(PROMPTS);
  const isScreen = variant === "screen";
  const boxHeight = useScaledLineHeight(isScreen ? hero.lineHeight : height);
  const minTitleScale = MIN_TITLE_SIZE / useScaledLineHeight(hero.fontSize);
  const { progress, present } = useOnOffTransition(connecting, CROSS_FADE_MS);

  const type = isScreen ? [styles.screenType, hero] : styles.inlineType;
  const leaving = {
    opacity: between(progress, 1, 0),
    transform: [{ translateY: between(progress, 0, -boxHeight) }],
  };
  // Pulled over the title but kept in the flow, so that an inline box is as wide as the longer of the two.
  const arriving = {
    marginTop: -boxHeight,
    opacity: progress,
    transform: [{ translateY: between(progress, boxHeight, 0) }],
  };

  return (
    <View style={[styles[variant], { height: boxHeight }]}>
      <Animated.View style={[styles.layer, leaving]}>
        {children ?? (
          <Text
            accessibilityRole="header"
            numberOfLines={1}
            adjustsFontSizeToFit={isScreen}
            minimumFontScale={minTitleScale}
            style={[type, { color: colors.ink }]}
          >
            {isScreen && prompt ? (
              <Text aria-hidden style={{ color: colors.brand }}>
                {prompt}
              </Text>
            ) : null}
            {title}
          </Text>
        )}
      </Animated.View>
      {present && (
        <Animated.View role="status" style={[styles.layer, arriving]}>
          <View style={styles.connecting}>
            <Text numberOfLines={1} style={[type, { color: colors.muted }]}>
              {t("common.connecting")}
            </Text>
            <JumpingDots color={colors.muted} size={isScreen ? 5 : 4} />
          </View>
        </Animated.View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, overflow: "hidden" },
  inline: { alignSelf: "flex-start", maxWidth: "100%", overflow: "hidden" },
  layer: { height: "100%", justifyContent: "center" },
  connecting: { flexDirection: "row", alignItems: "baseline", gap: spacing.xs },
  screenType: { fontWeight: fontWeight.bold, letterSpacing: letterSpacing.tight },
  inlineType: {
    flexShrink: 0,
    fontSize: fontSize.md,
    lineHeight: INLINE_HEIGHT,
    fontWeight: fontWeight.semibold,
  },
});
