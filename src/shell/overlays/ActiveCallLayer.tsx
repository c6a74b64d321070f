import { useEffect } from "react";
import { abandonCall } from "../../calls/state/abandonCall";
import { useCallStore } from "../../calls/state/callStore";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { StyleSheet } from "../../foundation/trackedToolkit";
import { giveWayToCall } from "../../media/giveWay";
import { initialWindowMetrics, SafeAreaProvider } from "../../platform/safeArea";
import { CrashBoundary } from "../../uikit/frames/CrashBoundary";
import { lazyComponent } from "../../uikit/lazy/lazyComponent";
import { SecondaryButton } from "../../uikit/UiKit";

const ActiveCall = lazyComponent(
  async () => (await import("../../calls/oneToOne/ActiveCall")).ActiveCall,
  abandonCall,
);
const GroupActiveCall = lazyComponent(
  async () => (await import("../../calls/group/overlay/GroupActiveCall")).GroupActiveCall,
  abandonCall,
);

export async function preloadCalls(): Promise<void> {
  await Promise.all([ActiveCall.preload(), GroupActiveCall.preload()]);
}

/** A call covers the navigator instead of being one of its routes, so that nothing can navigate it away. */
export function ActiveCallLayer() {
  const call = useCallStore((state) => state.activeCall);
  const rings = useCallStore((state) => state.incomingCall !== null);
  const isInvited = useCallStore((state) => state.incomingGroupCall !== null);
  const callId = call?.id;

  // The screen of the call loads while it rings, so that the talk can begin as soon as it is accepted.
  useEffect(() => {
    if (rings) bestEffort(ActiveCall.preload());
    if (isInvited) bestEffort(GroupActiveCall.preload());
  }, [rings, isInvited]);

  useEffect(() => {
    if (callId !== undefined) giveWayToCall();
  }, [callId]);

  if (!call) return null;
  return (
    <SafeAreaProvider initialMetrics={initialWindowMetrics} style={StyleSheet.absoluteFill}>
      <CrashBoundary
        key={call.id}
        wayOut={<SecondaryButton title={t("call.hangup")} onPress={abandonCall} />}
      >
        {call.type === "groupCall" ? <GroupActiveCall call={call} /> : <ActiveCall />}
      </CrashBoundary>
    </SafeAreaProvider>
  );
}
