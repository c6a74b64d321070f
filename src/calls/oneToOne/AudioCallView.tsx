import { type ComponentRef, useCallback, useLayoutEffect, useRef, useSyncExternalStore } from "react";
import { EASE_OUT_BEZIER, spacing } from "../../foundation/theme";
import { StyleSheet, View, type ViewProps } from "../../foundation/trackedToolkit";
import { RTCView } from "../../platform/conference";
import { playEntrance, playExit } from "../../platform/layoutAnimation";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useDeviceCapabilities } from "../../uikit/device/devicePerformance";
import { UserAvatar } from "../../uikit/UiKit";
import { CALL_UI } from "../conference/callUi";
import { type GetStore, subscribeToStore } from "../conference/kitStore";
import { localCameraOf } from "../conference/snapshot";
import { useCallAudioLevels } from "./equalizer/audioLevels";
import { CallEqualizer } from "./equalizer/CallEqualizer";
import { useFaceSize } from "./useFaceSize";

interface AudioCallViewProps {
  getStore: GetStore;
  peerUserId: string;
  peerName: string;
  micOn: boolean;
  showSelf: boolean;
}

const FADE = { durationMs: 220, curve: EASE_OUT_BEZIER };

/** Covers the conference view while the peer sends no picture. */
export function AudioCallView({ getStore, peerUserId, peerName, micOn, showSelf }: AudioCallViewProps) {
  const size = useFaceSize();
  const insets = useSafeAreaInsets();
  const { callEqualizer } = useDeviceCapabilities();
  const levels = useCallAudioLevels(getStore, true);
  const selfUrl = useLocalVideoUrl(getStore, showSelf);

  return (
    <Fading style={[StyleSheet.absoluteFill, styles.surface]}>
      <CallEqualizer size={size} {...levels} micOn={micOn} mode={callEqualizer}>
        <UserAvatar userId={peerUserId} name={peerName} size={size} />
      </CallEqualizer>
      {selfUrl && (
        <Fading
          style={[styles.preview, { top: insets.top + 3 * spacing.xl, right: insets.right + spacing.md }]}
        >
          <RTCView
            testID="own-video"
            streamURL={selfUrl}
            mirror
            objectFit="cover"
            zOrder={1}
            style={styles.fill}
          />
        </Fading>
      )}
    </Fading>
  );
}

export function useLocalVideoUrl(getStore: GetStore, enabled: boolean): string | null {
  const subscribe = useCallback(
    (onChange: () => void) => (enabled ? subscribeToStore(getStore, onChange) : () => {}),
    [getStore, enabled],
  );
  return useSyncExternalStore(subscribe, () =>
    enabled ? (localCameraOf(getStore()?.getState())?.jitsiTrack.getStreamURL() ?? null) : null,
  );
}

/** Fades in when it is mounted, and out when it is removed. */
function Fading(props: ViewProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  useLayoutEffect(() => {
    const view = ref.current;
    playEntrance(view, { x: 0, y: 0 }, FADE);
    return () => playExit(view, FADE);
  }, []);
  return <View {...props} ref={ref} />;
}

const styles = StyleSheet.create({
  surface: { alignItems: "center", justifyContent: "center", backgroundColor: CALL_UI.audioBg },
  preview: {
    position: "absolute",
    width: CALL_UI.selfPreviewWidth,
    height: CALL_UI.selfPreviewHeight,
    borderRadius: 14,
    backgroundColor: "#000000",
    overflow: "hidden",
  },
  fill: { flex: 1 },
});
