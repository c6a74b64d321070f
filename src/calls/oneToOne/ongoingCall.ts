/*
 * Mirrors a one-to-one call in the native ongoing-call display on Android, and hears the actions
 * taken there. Facts about the call go through the state builder to the native module, and actions
 * come back as device events that are checked before a handler sees them. A call in setup is shown
 * first as connecting, and the release step hides it once the call store holds no call in any
 * stage. On other systems nothing is shown or heard.
 */
import { t } from "../../foundation/i18n/translate";
import { DeviceEventEmitter } from "../../foundation/trackedToolkit";
import { os } from "../../platform/device";
import { OngoingCall, type OngoingCallState } from "../../platform/ongoingCall";
import type { CallSnapshot } from "../conference/snapshot";
import { useCallStore } from "../state/callStore";

export type OngoingCallAction = "hangup" | "toggleMic";

interface OngoingCallFacts {
  title: string;
  avatar?: string;
  video: boolean;
  talkStartedAt?: number | null;
  snapshot: Pick<CallSnapshot, "status" | "mic">;
}

const nativeModule = () => (os === "android" ? OngoingCall.get() : null);

/**
 * A start time of null or undefined becomes 0. Every status but "connecting" gets the waiting
 * text. An unavailable mic gives micAvailable false and also muted false, because only "off"
 * counts as muted.
 */
export function buildOngoingCallState(facts: OngoingCallFacts): OngoingCallState {
  const { title, avatar, video, talkStartedAt, snapshot } = facts;
  return {
    title,
    ...(avatar && { avatar }),
    video,
    talkStartedAt: talkStartedAt ?? 0,
    statusText: t(snapshot.status === "connecting" ? "call.connecting" : "call.waiting"),
    micAvailable: snapshot.mic !== "unavailable",
    muted: snapshot.mic === "off",
    micLabel: t("call.mic"),
    channelName: t("call.ongoingChannel"),
  };
}

export function showOngoingCall(state: OngoingCallState): void {
  nativeModule()?.show(state);
}

export function hideOngoingCall(): void {
  nativeModule()?.hide();
}

export function subscribeOngoingCallActions(handler: (action: OngoingCallAction) => void): () => void {
  // Callers can run the returned function without checking the platform, so there is an empty one
  // here.
  if (!nativeModule()) return () => {};
  const subscription = DeviceEventEmitter.addListener("OngoingCallAction", (event?: { action?: string }) => {
    if (event?.action === "hangup" || event?.action === "toggleMic") handler(event.action);
  });
  return () => subscription.remove();
}

/** Shows a call that is being set up. Whatever comes of it, `releaseOngoingCallIfIdle` follows. */
export function beginOngoingCall(title: string, video: boolean): void {
  // A running call keeps its own display and is not overwritten with a connecting one.
  if (useCallStore.getState().activeCall) return;
  showOngoingCall(
    buildOngoingCallState({ title, video, snapshot: { status: "connecting", mic: "unavailable" } }),
  );
}

export function releaseOngoingCallIfIdle(): void {
  const { activeCall, dialling, joining } = useCallStore.getState();
  // One attempt may fail while another call is dialling, joining or active, so all three must be
  // empty before the display goes.
  if (!activeCall && !dialling && !joining) hideOngoingCall();
}
