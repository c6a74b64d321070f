/*
 * Lays the call screens over the whole app: the talk itself and, drawn after it and so on top, the
 * screen of a call still awaited. The screens of a talk are loaded lazily, and an awaited call
 * starts that load ahead of need.
 */
import { useEffect } from "react";
import { CallingScreen } from "../../calls/oneToOne/CallingScreen";
import { abandonCall } from "../../calls/state/abandonCall";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { StyleSheet } from "../../foundation/trackedToolkit";
import { giveWayToCall } from "../../media/giveWay";
import { initialWindowMetrics, SafeAreaProvider } from "../../platform/safeArea";
import { CrashBoundary } from "../../uikit/frames/CrashBoundary";
import { lazyComponent } from "../../uikit/lazy/lazyComponent";
import { SecondaryButton } from "../../uikit/UiKit";
import { awaitedCall, useCalls } from "../useCalls";

/**
 * The import sits inside the function, so the module is not fetched until the component is
 * preloaded or first drawn.
 */
const ActiveCall = lazyComponent(
  async () => (await import("../../calls/oneToOne/ActiveCall")).ActiveCall,
  abandonCall,
);
const GroupActiveCall = lazyComponent(
  async () => (await import("../../calls/group/overlay/GroupActiveCall")).GroupActiveCall,
  abandonCall,
);

/**
 * Rejects as soon as either load does, so the caller has to deal with a failure.
 */
export async function preloadCalls(): Promise<void> {
  await Promise.all([ActiveCall.preload(), GroupActiveCall.preload()]);
}

/** A call covers the navigator instead of being one of its routes, so that nothing can navigate it away. */
export function ActiveCallLayer() {
  const calls = useCalls();
  const { activeCall: call, incomingCall, incomingGroupCall, dialling, joining } = calls;
  const callId = call?.id;

  // Reduced to booleans, so that a new call object of the same kind does not run the effect again.
  const isComing = Boolean(incomingCall || dialling);
  const isGroupComing = Boolean(incomingGroupCall || joining);
  // The screen of the call loads while it rings, so that the talk can begin as soon as it is accepted.
  useEffect(() => {
    if (isComing) bestEffort(ActiveCall.preload());
    if (isGroupComing) bestEffort(GroupActiveCall.preload());
  }, [isComing, isGroupComing]);

  // Tied to the id and not to the call object: updates of the same call do not repeat this, and
  // the end of a call does nothing here.
  useEffect(() => {
    if (callId !== undefined) giveWayToCall();
  }, [callId]);

  const awaited = awaitedCall(calls);
  if (!call && !awaited) return null;
  return (
    <SafeAreaProvider initialMetrics={initialWindowMetrics} style={StyleSheet.absoluteFill}>
      {call && (
        <CrashBoundary
          key={call.id}
          wayOut={<SecondaryButton title={t("call.hangup")} onPress={abandonCall} />}
        >
          {call.type === "groupCall" ? <GroupActiveCall call={call} /> : <ActiveCall />}
        </CrashBoundary>
      )}
      {awaited && <CallingScreen call={awaited} />}
    </SafeAreaProvider>
  );
}
