/*
 * Runs the screen of a call between two: the conference at the bottom, with the audio view,
 * reactions and controls over it. The conference's store yields a snapshot, from which the view,
 * the visible controls and the audio-only mode are derived. What happens is reported to the
 * signalling runner, and the screen follows the active call in the call store. Ending takes the
 * same way: isEnding closes the conference and covers the screen until the call leaves the store.
 */
import { type ComponentRef, type ReactNode, useEffect, useRef, useState } from "react";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { callSubscription } from "../../engine/realtime/subscriptions";
import { t } from "../../foundation/i18n/translate";
import { Animated, Pressable, StatusBar, StyleSheet, View } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import { InertView } from "../../platform/inertView";
import { Backdrop } from "../../uikit/modals/Backdrop";
import { useOnOffTransition } from "../../uikit/motion/useOnOffTransition";
import { CALL_UI } from "../conference/callUi";
import { JitsiConference } from "../conference/JitsiConference";
import { JITSI_CONFIG, JITSI_CONFIG_AUDIO, JITSI_FLAGS } from "../conference/kitSettings";
import type { GetStore } from "../conference/kitStore";
import { endConferenceForAll, flipCamera, setCallAudioOnly } from "../conference/mediaControls";
import { useRingback, wantDirectRingback } from "../conference/ringback";
import type { CallSnapshot } from "../conference/snapshot";
import { useConference, useJitsiCallState } from "../conference/useJitsiCallState";
import { useOngoingCallNotification } from "../conference/useOngoingCallNotification";
import { AudioRouteSheet } from "../controls/AudioRouteSheet";
import { CallControls, type ReactionAnchor } from "../controls/CallControls";
import { CallHeader } from "../controls/CallHeader";
import { useAudioRouteSheet } from "../controls/useAudioRouteSheet";
import { useControlsVisibility } from "../controls/useControlsVisibility";
import { useWholeScreen } from "../controls/useWholeScreen";
import { IncomingGroupCallBanner } from "../group/IncomingGroupCallBanner";
import { reportCall } from "../signalling/runner";
import { type ActiveDirectCall, useCallStore } from "../state/callStore";
import { AudioCallView } from "./AudioCallView";
import { AUDIO_ONLY_ENTER_DELAY_MS, callView, cameraToggleSteps, wantAudioOnly } from "./cameraRules";
import { loadReactionSounds } from "./reactions/bubbleSounds";
import { CallReactionPalette } from "./reactions/CallReactionPalette";
import { FloatingReactions } from "./reactions/FloatingReactions";
import { sendReaction, useCallReactionsStore } from "./reactions/reactionsStore";

/** The running call between two. It covers the app until the call is over. */
export function ActiveCall() {
  const call = useCallStore((state) => state.activeCall);
  // The key gives each call a fresh component, so timers, refs and an open palette never pass from
  // one call to the next.
  return call && call.type !== "groupCall" ? <DirectCall key={call.id} call={call} /> : null;
}

function DirectCall({ call }: { call: ActiveDirectCall }) {
  const { id: callId, peerName, peerUserId, video } = call;
  const root = useRef<ComponentRef<typeof View>>(null);
  const { conference, getStore } = useConference();
  const snapshot = useJitsiCallState(getStore);
  const view = callView(snapshot);
  // Stays true while the peer is away for a moment, unlike snapshot.hasRemote. The ringback relies
  // on that, as it must not return in the middle of a talk.
  const peerSeen = call.talkStartedAt !== undefined;
  const ending = call.isEnding === true;
  const avatarId = useUserDirectoryStore(({ byId }) => selectDirectoryEntry(byId, peerUserId)?.avatarId);

  const soundSheet = useAudioRouteSheet();
  // Hiding is allowed just over the peer's picture, and the open sound sheet suspends it.
  const controls = useControlsVisibility({
    enabled: snapshot.hasRemote && view === "video",
    paused: soundSheet.isOpen,
  });
  const reactionsVisible = snapshot.status === "talking" && !ending;
  const [paletteAnchor, setPaletteAnchor] = useState<ReactionAnchor>();
  // The palette belongs to a button in the controls, so it closes when they hide, when the talk
  // pauses or when the call ends. State is set during rendering, and the cleared anchor makes the
  // condition false, so this cannot loop.
  if (paletteAnchor && !(controls.visible && reactionsVisible)) setPaletteAnchor(undefined);

  useWholeScreen();
  useEffect(() => {
    // Sent again each time the status returns to talking, so the receiver has to keep the first
    // start of the talk for the duration to include absences.
    if (snapshot.status === "talking") reportCall({ type: "peerCame", callId });
  }, [snapshot.status, callId]);
  const isConnected = snapshot.hasRemote && snapshot.link.ice === "ok";
  // The first run, with nobody in the room yet, already reports lineDown.
  useEffect(() => reportCall({ type: isConnected ? "lineUp" : "lineDown", callId }), [isConnected, callId]);
  useEffect(() => {
    // Closing hangs on the state and not on the button, so an end that comes from the server or
    // the notification closes the conference as well.
    if (ending) conference.current?.close();
  }, [ending, conference]);
  useReactionsOf(callId);
  useAudioOnlySwitch(getStore, snapshot);
  useRingback(wantDirectRingback({ caller: call.type === "phoneCallWaiting", peerSeen, ending }));
  // The notification's buttons use the same two functions as the buttons on the screen, so both
  // ways have the same effect.
  useOngoingCallNotification({
    title: peerName,
    avatarOwnerId: peerUserId,
    avatarId,
    video,
    snapshot,
    talking: peerSeen,
    ending,
    onToggleMic: toggleMic,
    onHangup: hangUp,
  });

  function toggleMic(): void {
    // Passes the wanted muted state: a microphone that is on gets muted, and any other state asks
    // for unmuting.
    conference.current?.setAudioMuted(snapshot.mic === "on");
  }

  function toggleCamera(): void {
    // The steps run in the order given. Switching the camera on in audio-only mode first leaves
    // that mode and then unmutes. Any step other than leaveAudioOnly and muteCamera unmutes the
    // camera.
    for (const step of cameraToggleSteps(snapshot)) {
      if (step === "leaveAudioOnly") setCallAudioOnly(getStore, false);
      else conference.current?.setVideoMuted(step === "muteCamera");
    }
  }

  function hangUp(): void {
    // The conference is told before the report, because the report starts the ending, and that
    // closes the conference.
    endConferenceForAll(getStore);
    reportCall({ type: "hungUp", callId });
  }

  function leaveForInvite(): Promise<void> {
    // The promise holds back whoever wants to join the group call until this call has left the
    // store.
    hangUp();
    return whenCallOver(callId);
  }

  // Later children lie above earlier ones. The conference stays mounted under the audio view,
  // since it carries the call even without a picture. The cover comes last and hides everything,
  // including the banner, from the start of the ending until the call is gone.
  return (
    <View ref={root} testID="active-call" style={styles.call}>
      <StatusBar barStyle="light-content" />
      <JitsiConference
        ref={conference}
        serverURL={call.jitsiServerUrl}
        room={call.roomId}
        token={call.jitsiJwt}
        config={video ? JITSI_CONFIG : JITSI_CONFIG_AUDIO}
        flags={JITSI_FLAGS}
        eventListeners={{ onReadyToClose: () => reportCall({ type: "roomClosed", callId }) }}
        style={StyleSheet.absoluteFill}
      />
      <View style={StyleSheet.absoluteFill}>
        {view !== "video" && (
          <AudioCallView
            getStore={getStore}
            peerUserId={peerUserId}
            peerName={peerName}
            micOn={snapshot.mic === "on"}
            showSelf={view === "equalizerWithSelf"}
          />
        )}
      </View>
      <FloatingReactions />
      <ControlsLayer visible={controls.visible} onToggle={controls.toggle}>
        <CallHeader peerName={peerName} status={snapshot.status} link={snapshot.link} />
        <CallControls
          snapshot={snapshot}
          onToggleMic={toggleMic}
          onToggleCamera={toggleCamera}
          onFlipCamera={() => flipCamera(getStore)}
          onOpenAudioSheet={soundSheet.open}
          onReactions={(anchor) => setPaletteAnchor((open) => (open ? undefined : anchor))}
          anchorContainerRef={root}
          reactionsVisible={reactionsVisible}
          reactionsOpen={paletteAnchor !== undefined}
          onHangup={hangUp}
          onInteract={controls.keepVisible}
        />
      </ControlsLayer>
      {paletteAnchor && (
        <CallReactionPalette
          anchor={paletteAnchor}
          onReact={(emoji, count) => sendReaction(callId, emoji, count)}
          onClose={() => setPaletteAnchor(undefined)}
          onInteract={controls.keepVisible}
        />
      )}
      <AudioRouteSheet {...soundSheet.props} devices={snapshot.audioDevices} />
      <IncomingGroupCallBanner onLeaveCurrent={leaveForInvite} />
      {ending && <View testID="call-cover" style={[StyleSheet.absoluteFill, styles.call]} />}
    </View>
  );
}

function whenCallOver(callId: string): Promise<void> {
  // True both when no call is active and when a different one has taken its place.
  const isOver = () => useCallStore.getState().activeCall?.id !== callId;
  return new Promise((resolve) => {
    // Checked before subscribing: a call that is already over might bring no further change, and
    // the promise would then never resolve.
    if (isOver()) return resolve();
    const stop = useCallStore.subscribe(() => {
      // The store also reports changes that leave this call active, and those are skipped. There
      // is no time limit, so the promise waits as long as the call stays.
      if (!isOver()) return;
      stop();
      resolve();
    });
  });
}

/** A tap beside the controls hides or shows them. A screen reader has an invisible button for that. */
function ControlsLayer({
  visible,
  onToggle,
  children,
}: {
  visible: boolean;
  /** Absent while they may not hide. */
  onToggle: (() => void) | undefined;
  children: ReactNode;
}) {
  // Fading in and fading out have their own durations.
  const { progress } = useOnOffTransition(visible, CALL_UI.fadeInMs, CALL_UI.fadeOutMs);
  // The backdrop comes before the controls and therefore lies beneath them. The layers above it
  // let touches through where there is no control, so a tap on empty space reaches it. Faded
  // controls would still take taps at opacity 0, hence the inert wrapper. The order of the
  // children decides all this.
  return (
    <>
      {onToggle && (
        <>
          <Backdrop color="transparent" onPress={onToggle} />
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t(visible ? "call.hideControls" : "call.showControls")}
            onPress={onToggle}
            style={styles.toggle}
          />
        </>
      )}
      <Animated.View style={[StyleSheet.absoluteFill, styles.seeThrough, { opacity: progress }]}>
        <InertView
          inert={!visible}
          aria-hidden={!visible}
          style={[StyleSheet.absoluteFill, styles.seeThrough]}
        >
          {children}
        </InertView>
      </Animated.View>
    </>
  );
}

/**
 * Sounds and the call's subscription are taken up when the call opens. The cleanup releases the
 * subscription and clears the reactions, so none of them is left for the next call.
 */
function useReactionsOf(callId: string): void {
  useEffect(() => {
    loadReactionSounds();
    callSubscription.acquire(callId, "activeCall");
    return () => {
      callSubscription.release("activeCall");
      useCallReactionsStore.getState().reset();
    };
  }, [callId]);
}

/** Audio-only mode is entered a little after both cameras are off, and left as soon as one is on. */
function useAudioOnlySwitch(getStore: GetStore, snapshot: CallSnapshot): void {
  const { audioOnly, status } = snapshot;
  const isWanted = wantAudioOnly(snapshot);
  useEffect(() => {
    // Nothing is switched before the conference has connected, or when the mode is already the
    // wanted one. The latter also ends the exchange once the snapshot confirms a switch.
    if (status === "connecting" || isWanted === audioOnly) return;
    // What setTimer returns serves as the effect's cleanup, so a camera that comes on during the
    // delay cancels the switch. The dependencies name single values and not the snapshot, or every
    // new snapshot would restart the wait.
    if (isWanted) return setTimer(() => setCallAudioOnly(getStore, true), AUDIO_ONLY_ENTER_DELAY_MS);
    setCallAudioOnly(getStore, false);
  }, [getStore, isWanted, audioOnly, status]);
}

/**
 * The toggle is a transparent single point that ignores touches. It exists for screen readers,
 * while ordinary taps go to the backdrop.
 */
const styles = StyleSheet.create({
  call: { flex: 1, backgroundColor: "#000000", overflow: "hidden" },
  seeThrough: { pointerEvents: "box-none" },
  toggle: { position: "absolute", width: 1, height: 1, opacity: 0, pointerEvents: "none" },
});
