import { useEffect, useState } from "react";
import { Animated, Easing, StyleSheet, View } from "../../../foundation/trackedToolkit";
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

/** The halo swells for this long, and shrinks for as long. */
const BREATH_MS = 700;

export function SpeakingAvatar({ userId, name, size, speaking, dimmed = false }: SpeakingAvatarProps) {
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
  const [breath] = useState(() => new Animated.Value(0));
  const { decorativeAnimations } = useDeviceCapabilities();

  useEffect(() => {
    if (!decorativeAnimations) return;
    const towards = (toValue: number, easing: (share: number) => number) =>
      Animated.timing(breath, { toValue, easing, duration: BREATH_MS, useNativeDriver: true });
    const loop = Animated.loop(
      Animated.sequence([towards(1, Easing.out(Easing.quad)), towards(0, Easing.in(Easing.quad))]),
    );
    loop.start();
    return () => {
      loop.stop();
      breath.setValue(0);
    };
  }, [breath, decorativeAnimations]);

  const from = (rest: number) => breath.interpolate({ inputRange: [0, 1], outputRange: [rest, 1] });
  return (
    <Animated.View
      style={[
        StyleSheet.absoluteFill,
        styles.halo,
        { borderRadius: side / 2, opacity: from(0.6), transform: [{ scale: from(0.88) }] },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  box: { alignItems: "center", justifyContent: "center" },
  halo: { backgroundColor: CALL_UI.speakingHalo },
  dimmed: { opacity: 0.6 },
});
