/*
 * Draws an audio and a video call button side by side in the brand colour. It keeps no state, and
 * each press goes straight to the caller's handler.
 */
import { spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { IconCall } from "../icons/calls";
import { IconVideo } from "../icons/media";
import { GlyphButton } from "./GlyphButton";

interface CallActionButtonsProps {
  onAudio(): unknown;
  onVideo(): unknown;
  /**
   * Never drawn: the buttons are bare icons, so the two labels are the only names a screen reader
   * has for them.
   */
  audioLabel: string;
  videoLabel: string;
}

export function CallActionButtons({ onAudio, onVideo, audioLabel, videoLabel }: CallActionButtonsProps) {
  const { brand } = useTheme().colors;
  // A hitSlop of 8 instead of GlyphButton's 12 keeps the touch areas from reaching as far towards
  // each other.
  return (
    <View style={styles.pair}>
      <GlyphButton Icon={IconCall} size={22} color={brand} hitSlop={8} label={audioLabel} onPress={onAudio} />
      <GlyphButton
        Icon={IconVideo}
        size={24}
        color={brand}
        hitSlop={8}
        label={videoLabel}
        onPress={onVideo}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  pair: { flexDirection: "row", alignItems: "center", gap: spacing.lg },
});
