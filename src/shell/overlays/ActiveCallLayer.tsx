import { useEffect } from "react";
import { CallingScreen } from "../../calls/oneToOne/CallingScreen";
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
  const dialling = useCallStore((state) => state.dialling);
  const callId = call?.id;

  const isComing = rings || dialling !== null;
  // The screen of the call loads while it rings, so that the talk can begin as soon as it is accepted.
  useEffect(() => {
    if (isComing) bestEffort(ActiveCall.preload());
    if (isInvited) bestEffort(GroupActiveCall.preload());
  }, [isComing, isInvited]);

  useEffect(() => {
    if (callId !== undefined) giveWayToCall();
  }, [callId]);

  // Somebody who calls meanwhile comes first, as the user may rather talk to them.
  const isCalling = dialling && !rings && !isInvited;
  if (!call && !isCalling) return null;
  return (
    <SafeAreaProvider initialMetrics={initialWindowMetrics} style={StyleSheet.absoluteFill}>
      {call ? (
        <CrashBoundary
          key={call.id}
          wayOut={<SecondaryButton title={t("call.hangup")} onPress={abandonCall} />}
        >
          {call.type === "groupCall" ? <GroupActiveCall call={call} /> : <ActiveCall />}
        </CrashBoundary>
      ) : (
        dialling && <CallingScreen {...dialling} />
      )}
    </SafeAreaProvider>
  );
}
