import { type ReactNode, useContext, useSyncExternalStore } from "react";
import { useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, View } from "../../foundation/trackedToolkit";
import { IconMore } from "../../uikit/UiKit";
import { CellFrameContext, centerFade, type ThreadViewport, ThreadViewportContext } from "./viewport";

const ICON_SIZE = 18;
/** Fainter than this, the hint is not something that a finger aims at. */
const MIN_PRESSABLE_OPACITY = 0.4;
/** Finer than the eye tells apart, and few enough for most frames of a scroll to draw no hint again. */
const OPACITY_STEPS = 10;

/** Shows that a message has a menu: fades in beside the rows in the middle while the reader scrolls. */
export function MessageActionsHint({ onPress }: { onPress?(): void }) {
  const viewport = useContext(ThreadViewportContext);
  return viewport && <FadingButton viewport={viewport} onPress={onPress} />;
}

function FadingButton({ viewport, onPress }: { viewport: Readonly<ThreadViewport>; onPress?(): void }) {
  const { colors } = useTheme();
  const readFrame = useContext(CellFrameContext);

  function opacityAt(idle: number): number {
    const { scrollY, viewportH } = viewport;
    const frame = idle > 0 && viewportH > 0 && readFrame();
    return frame ? idle * centerFade(scrollY, frame.y + frame.h / 2 - viewportH / 2, viewportH) : 0;
  }

  return (
    <FadingSlot subscribe={viewport.subscribe} readOpacity={() => opacityAt(viewport.idleFade)}>
      <Pressable
        testID="message-actions-hint"
        tabIndex={-1}
        hitSlop={6}
        onPress={() => opacityAt(viewport.idleNow) >= MIN_PRESSABLE_OPACITY && onPress?.()}
      >
        <IconMore color={colors.inkSecondary} size={ICON_SIZE} />
      </Pressable>
    </FadingSlot>
  );
}

interface FadingSlotProps extends Pick<ThreadViewport, "subscribe"> {
  readOpacity(): number;
  children: ReactNode;
}

/** This is the only component that renders again at each step of the fade. */
function FadingSlot({ subscribe, readOpacity, children }: FadingSlotProps) {
  const opacity = useSyncExternalStore(
    subscribe,
    () => Math.round(readOpacity() * OPACITY_STEPS) / OPACITY_STEPS,
  );
  // Unseen most of the time, so it is no stop for the keyboard or a screen reader: the bubble is.
  return (
    <View aria-hidden style={[styles.slot, { opacity }]}>
      {opacity > 0 && children}
    </View>
  );
}

// Under the bubble, which keeps the touches where the hint's touch area reaches over it.
const styles = StyleSheet.create({
  slot: { alignSelf: "center", width: ICON_SIZE, marginHorizontal: 1, zIndex: -1 },
});
