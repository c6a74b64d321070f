/*
 * Shows the brand's mascot in two ways: a large picture that cross-fades when the colour scheme
 * changes, and a still one on a round disc. Both draw on one table of pictures. The large form
 * keeps both pictures mounted and stacked, because a fade needs the two at once, while the disc
 * mounts the current scheme's picture alone and swaps it without a transition.
 */
import boyDark from "../../assets/brand/boy_dark.svg";
import boyLight from "../../assets/brand/boy_light.svg";
import { useTheme } from "../../foundation/theme";
import {
  Animated,
  Image,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from "../../foundation/trackedToolkit";
import { between } from "../motion/animate";
import { useOnOffTransition } from "../motion/useOnOffTransition";

/**
 * The keys must match the theme's scheme names, since the avatar looks its picture up by them.
 */
const PICTURES = { light: { uri: boyLight }, dark: { uri: boyDark } };
const WIDTH_TO_HEIGHT = 17 / 15;
const CROSS_FADE_MS = 240;
const SHARE_OF_AVATAR = 0.82;

export function BrandMascot({ height = 180, style }: { height?: number; style?: StyleProp<ViewStyle> }) {
  const { progress: night } = useOnOffTransition(useTheme().scheme === "dark", CROSS_FADE_MS);
  // One progress value drives both layers, so they cannot drift apart: as night falls the light
  // picture shrinks to 0.92 and the dark one settles from 1.08 to 1.
  const light = { opacity: between(night, 1, 0), transform: [{ scale: between(night, 1, 0.92) }] };
  const dark = { opacity: night, transform: [{ scale: between(night, 1.08, 1) }] };
  return (
    <View aria-hidden style={[styles.mascot, { height, width: height * WIDTH_TO_HEIGHT }, style]}>
      <Animated.View style={[StyleSheet.absoluteFill, light]}>
        <Image source={PICTURES.light} resizeMode="contain" style={StyleSheet.absoluteFill} />
      </Animated.View>
      <Animated.View style={[StyleSheet.absoluteFill, dark]}>
        <Image source={PICTURES.dark} resizeMode="contain" style={StyleSheet.absoluteFill} />
      </Animated.View>
    </View>
  );
}

export function ServiceChatAvatar({ size = 40 }: { size?: number }) {
  const { colors, scheme } = useTheme();
  // A size of 40 gives 32.8, rounded to 33.
  const side = Math.round(size * SHARE_OF_AVATAR);
  const disc = { width: size, height: size, borderRadius: size / 2, backgroundColor: colors.brandSoft };
  return (
    <View accessibilityRole="image" accessibilityLabel="Zuna" style={[styles.avatar, disc]}>
      <Image source={PICTURES[scheme]} resizeMode="contain" style={{ width: side, height: side }} />
    </View>
  );
}

const styles = StyleSheet.create({
  mascot: { alignSelf: "center", pointerEvents: "none" },
  avatar: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
});
