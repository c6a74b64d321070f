/*
 * Shows one slogan at a time, made of a lead, a highlighted anchor word and a tail, with a row of
 * dots that marks its place among the slogans. The rotation hook decides which words are current
 * and supplies a phase value; the opacity and movement of the three parts are derived from that
 * one value, so they cannot drift apart. When the device does without decorative animations, the
 * words stand still and the dots are left out.
 */
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  letterSpacing,
  lineHeight,
  makeStyles,
  spacing,
  useByScreen,
  useScaledLineHeight,
} from "../../foundation/theme";
import { Animated, type StyleProp, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { useDeviceCapabilities } from "../device/devicePerformance";
import { between } from "../motion/animate";
import { SLOGANS, useSloganRotation } from "./useSloganRotation";

const TRAVEL = 12;

/** The longest slogan fills a small phone as it is; enlarged, it would lose its end. */
const ONE_LINE = { numberOfLines: 1, maxFontSizeMultiplier: 1 };

const TYPE = {
  compact: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, letterSpacing: letterSpacing.tight },
  regular: { fontSize: fontSize.md, lineHeight: lineHeight.md, letterSpacing: letterSpacing.tight },
};

export function AnimatedSlogan({ style }: { style?: StyleProp<ViewStyle> }) {
  const styles = useStyles();
  const type = useByScreen(TYPE);
  // The row has a height of its own, so a change of words does not shift what stands below it.
  const height = useScaledLineHeight(lineHeight.lg);
  const { decorativeAnimations } = useDeviceCapabilities();
  const { slogan, anchor, phase } = useSloganRotation(decorativeAnimations);

  const words = { lead: t(slogan.lead), anchor: t(anchor), tail: t(slogan.tail) };
  // Phase 0 is fully visible and both ends are invisible: at 0.5 the words are half faded. The
  // hook changes the words while phase jumps from 1 to -1, where this gives 0 on both sides, so
  // the jump is not seen.
  const opacity = phase.interpolate({ inputRange: [-1, 0, 1], outputRange: [0, 1, 0] });
  const rising = { opacity, transform: [{ translateY: between(phase, 0, -TRAVEL) }] };
  // The anchor goes the opposite way to its neighbours: at phase 1 it is 12 lower while lead and
  // tail are 12 higher.
  const sinking = { opacity, transform: [{ translateY: between(phase, 0, TRAVEL) }] };

  return (
    <View
      accessibilityRole="image"
      accessibilityLabel={`${words.lead} ${words.anchor} ${words.tail}`}
      style={[styles.slogan, style]}
    >
      <View style={[styles.line, { height }]}>
        <Animated.Text {...ONE_LINE} style={[type, styles.lead, rising]}>
          {words.lead}
        </Animated.Text>
        <Animated.Text {...ONE_LINE} style={[type, styles.anchor, sinking]}>
          {words.anchor}
        </Animated.Text>
        <Animated.Text {...ONE_LINE} style={[type, styles.tail, rising]}>
          {words.tail}
        </Animated.Text>
      </View>
      {decorativeAnimations && (
        <View style={styles.dots}>
          {SLOGANS.map((each) => (
            <View key={each.lead} style={[styles.dot, each === slogan && styles.currentDot]} />
          ))}
        </View>
      )}
    </View>
  );
}

/**
 * Only the tail may shrink, so in a narrow row it is the tail that gets cut, not the lead or the
 * anchor.
 */
const useStyles = makeStyles(({ colors }) => ({
  slogan: { alignSelf: "stretch" },
  line: { flexDirection: "row", alignItems: "center", justifyContent: "center", gap: 5 },
  lead: { flexShrink: 0, color: colors.ink, fontWeight: fontWeight.bold },
  anchor: { flexShrink: 0, color: colors.brand, fontWeight: fontWeight.bold },
  tail: { flexShrink: 1, color: colors.muted, fontWeight: fontWeight.medium },
  dots: { flexDirection: "row", justifyContent: "center", gap: spacing.xs, marginTop: spacing.sm },
  dot: { width: 6, height: 6, borderRadius: 3, backgroundColor: colors.border },
  currentDot: { width: 16, backgroundColor: colors.brand },
}));
