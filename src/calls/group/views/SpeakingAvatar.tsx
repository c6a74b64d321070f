/*
 * Draws an avatar that gets a coloured ring and a breathing halo while its person speaks. The halo
 * is mounted just for that time, so its animation begins with the speech and ends through the
 * effect's cleanup. The poses are computed once, when the module loads, and shared by all avatars.
 */
import { type ComponentRef, useEffect, useRef } from "react";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { playPoses } from "../../../platform/viewMotion";
import { useDeviceCapabilities } from "../../../uikit/device/devicePerformance";
import { UserAvatar } from "../../../uikit/UiKit";
import { CALL_UI } from "../../conference/callUi";
import { HALO_SCALE } from "./tiles";

interface SpeakingAvatarProps {
  userId: string;
  name: string;
  size: number;
  speaking: boolean;
  dimmed?: boolean;
}

/** The halo swells for half of this time, and shrinks for the other half. */
const BREATH_MS = 1400;
/**
 * 20 steps make 21 poses, with the peak at step 10.
 */
const BREATH_STEPS = 20;
/**
 * Also the halo's fixed style, so the animation starts without a jump, and the halo still shows
 * where decorative animations are off.
 */
const AT_REST = { opacity: 0.6, scale: 0.88 };

/** The poses follow a parabola, so the halo slows down towards its full size. */
const BREATH = Array.from({ length: BREATH_STEPS + 1 }, (_, step) => {
  // Step 0 gives 0, step 5 gives 1 − 0.25 = 0.75, step 10 gives 1 and step 20 gives 0 again. Equal
  // ends let the endless loop run on smoothly.
  const swell = 1 - ((2 * step) / BREATH_STEPS - 1) ** 2;
  // At a swell of 0.75 the opacity is 0.6 + 0.4 × 0.75 = 0.9, and the scale 0.97.
  const from = (rest: number) => rest + (1 - rest) * swell;
  return { opacity: from(AT_REST.opacity), scale: from(AT_REST.scale) };
});

/**
 * Speech overrides dimmed, so a speaker is shown at full strength even if marked as muted.
 */
export function SpeakingAvatar({ userId, name, size, speaking, dimmed = false }: SpeakingAvatarProps) {
  // The box has the halo's size even in silence, so neighbours do not shift when speech begins:
  // size 44 takes 59.84.
  const side = size * HALO_SCALE;
  return (
    <View style={[styles.box, { width: side, height: side }]}>
      {speaking && <Halo side={side} />}
      <View style={dimmed && !speaking && styles.dimmed}>
        <UserAvatar
          userId={userId}
          name={name}
          size={size}
          ringColor={speaking ? CALL_UI.speakingAccent : undefined}
        />
      </View>
    </View>
  );
}

function Halo({ side }: { side: number }) {
  const halo = useRef<ComponentRef<typeof View>>(null);
  const { decorativeAnimations } = useDeviceCapabilities();

  useEffect(() => {
    if (decorativeAnimations)
      return playPoses(halo.current, BREATH, { durationMs: BREATH_MS, endless: true });
  }, [decorativeAnimations]);

  return <View ref={halo} style={[StyleSheet.absoluteFill, styles.halo, { borderRadius: side / 2 }]} />;
}

const styles = StyleSheet.create({
  box: { alignItems: "center", justifyContent: "center" },
  halo: {
    backgroundColor: CALL_UI.speakingHalo,
    opacity: AT_REST.opacity,
    transform: [{ scale: AT_REST.scale }],
  },
  dimmed: { opacity: 0.6 },
});
