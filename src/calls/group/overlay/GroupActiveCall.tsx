/*
 * Renders the running group call over the app and connects the Jitsi room with the rest of the
 * call. The room's state comes in through `getStore` as a snapshot and a roster, from which the
 * view, header, controls and ongoing notification are drawn. Commands go the other way, through
 * the `conference` ref. Hanging up and the room's closing both lead into `useGroupCallEnd`, whose
 * `ending` flag reaches the ringback, the notification and the cover over the screen.
 */
import { useEffect, useMemo } from "react";
import { useChatStore } from "../../../chatdata/chatData";
import { useAuthorName } from "../../../chats/contacts/useAuthorName";
import { t } from "../../../foundation/i18n/translate";
import { Alert, StatusBar, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useAuthStore } from "../../../session/account/authStore";
import { JitsiConference } from "../../conference/JitsiConference";
import { JITSI_CONFIG_AUDIO, JITSI_FLAGS } from "../../conference/kitSettings";
import { setCallAudioOnly } from "../../conference/mediaControls";
import { useConference, useJitsiCallState } from "../../conference/useJitsiCallState";
import { useOngoingCallNotification } from "../../conference/useOngoingCallNotification";
import { AudioRouteSheet } from "../../controls/AudioRouteSheet";
import { CallControls } from "../../controls/CallControls";
import { useAudioRouteSheet } from "../../controls/useAudioRouteSheet";
import { useWholeScreen } from "../../controls/useWholeScreen";
import type { ActiveGroupCall } from "../../state/callStore";
import { IncomingGroupCallBanner } from "../IncomingGroupCallBanner";
import { GroupCallHeader } from "../views/GroupCallHeader";
import { GroupCallParticipantsSheet } from "../views/GroupCallParticipantsSheet";
import { GroupCallView } from "../views/GroupCallView";
import { nextGroupCallLayout, useGroupCallLayoutStore } from "../views/layoutStore";
import { buildGroupTiles, currentSpeaker, type GroupCallSelf } from "../views/tiles";
import { useGroupCallEnd } from "./useGroupCallEnd";
import { useGroupRingback } from "./useGroupRingback";
import { useModeratorMute } from "./useModeratorMute";
import { useParticipantsSheet } from "./useParticipantsSheet";
import { useRoster } from "./useRoster";

/** The running group call. It covers the app until it has finished the call, and each call mounts its own. */
export function GroupActiveCall({ call }: { call: ActiveGroupCall }) {
  const { conversationId, title } = call;
  const { conference, getStore } = useConference();
  const snapshot = useJitsiCallState(getStore);
  const { status, mic } = snapshot;
  const myUserId = useAuthStore((state) => state.user?.id ?? "");
  const { roster, speaking, othersSeen } = useRoster(getStore, myUserId);
  // Any state of the microphone other than "on" is shown as muted, so the user never appears
  // audible too early.
  const me = useSelf(myUserId, mic !== "on", speaking);
  const nameOf = useAuthorName(conversationId, title);
  const avatarId = useChatStore((state) => state.conversations[conversationId]?.avatarId);
  const { layout, setLayout } = useGroupCallLayoutStore();
  // The close is passed as a function because the ref is filled only once the conference has
  // mounted.
  const { ending, hangUp, onRoomClosed } = useGroupCallEnd(call, () => conference.current?.close());
  const participants = useParticipantsSheet(call, roster, myUserId);
  const soundSheet = useAudioRouteSheet();

  const leave = () => hangUp("leave");
  // Muting is asked for only when the microphone is "on"; from any other state the press asks to
  // unmute.
  const toggleMic = () => conference.current?.setAudioMuted(mic === "on");

  useWholeScreen();
  // Waits for the room to get past "connecting", and applies audio only again whenever the status
  // changes to another one after that.
  useEffect(() => {
    if (status !== "connecting") setCallAudioOnly(getStore, true);
  }, [getStore, status]);
  // `rang` may be missing, and only an explicit true gives a ringback.
  useGroupRingback({ rang: call.rang === true, othersSeen, ending });
  // The second argument makes a moderator's mute wait while the room is still connecting.
  useModeratorMute(call.id, status === "connecting", () => conference.current?.setAudioMuted(true));
  // Hanging up from the notification leaves the call without a question, even for a moderator, who
  // is asked only on the screen's own button.
  useOngoingCallNotification({
    title,
    avatarOwnerId: conversationId,
    avatarId,
    video: false,
    snapshot,
    talking: othersSeen,
    ending,
    onToggleMic: toggleMic,
    onHangup: leave,
  });

  // Tiles are built here from the user and the roster only to find the speaker. The header gets a
  // name just for somebody else; the user's own speaking is told by a flag.
  const speaker = currentSpeaker(buildGroupTiles(me, roster));
  // Later children lie over earlier ones: the conference fills the back, the invite banner comes
  // above the controls, and the black cover is last so that it hides everything while the call
  // ends. The roster leaves out the user, hence the added one: three others make a count of 4.
  // Accepting another invite leaves this call and does not end it for all.
  return (
    <View testID="group-call" style={styles.call}>
      <StatusBar barStyle="light-content" />
      <JitsiConference
        ref={conference}
        serverURL={call.jitsiServerUrl}
        room={call.roomId}
        token={call.jitsiJwt}
        config={JITSI_CONFIG_AUDIO}
        flags={JITSI_FLAGS}
        eventListeners={{ onReadyToClose: onRoomClosed }}
        style={StyleSheet.absoluteFill}
      />
      <GroupCallView me={me} roster={roster} nameOf={nameOf} layout={layout} />
      <GroupCallHeader
        title={title}
        status={status}
        link={snapshot.link}
        count={roster.length + 1}
        speakerName={speaker && !speaker.isMe ? nameOf(speaker.userId) : undefined}
        speakerIsMe={speaker?.isMe === true}
        layout={layout}
        onSwitchLayout={() => setLayout(nextGroupCallLayout(layout))}
      />
      <CallControls
        layout="bar"
        hideCamera
        snapshot={snapshot}
        onToggleMic={toggleMic}
        onParticipants={participants.open}
        onOpenAudioSheet={soundSheet.open}
        onHangup={call.isModerator ? () => askModerator(hangUp) : leave}
      />
      <AudioRouteSheet {...soundSheet.props} devices={snapshot.audioDevices} />
      {participants.isOpen && !ending && (
        <GroupCallParticipantsSheet {...participants.props} nameOf={nameOf} />
      )}
      <IncomingGroupCallBanner onLeaveCurrent={leave} />
      {ending && <View style={[StyleSheet.absoluteFill, styles.call]} />}
    </View>
  );
}

/**
 * The memo keeps the same object until one of the four values changes, so renders for other
 * reasons hand the views an unchanged `me`.
 */
function useSelf(userId: string, micMuted: boolean, speaking: boolean): GroupCallSelf {
  const name = useAuthStore((state) => state.user?.displayName ?? "");
  return useMemo(() => ({ userId, name, micMuted, speaking }), [userId, name, micMuted, speaking]);
}

/**
 * Passes the chosen mode on to `hangUp`. Cancel has no handler, so the call simply goes on.
 */
function askModerator(hangUp: (mode: "leave" | "endForAll") => unknown): void {
  Alert.alert(t("groupCall.hangupTitle"), undefined, [
    { text: t("common.cancel"), style: "cancel" },
    { text: t("groupCall.leave"), onPress: () => hangUp("leave") },
    { text: t("groupCall.endForAll"), style: "destructive", onPress: () => hangUp("endForAll") },
  ]);
}

/**
 * Used for the root and again for the cover shown while ending, so a change of the background
 * affects both.
 */
const styles = StyleSheet.create({ call: { flex: 1, backgroundColor: "#000000", overflow: "hidden" } });
