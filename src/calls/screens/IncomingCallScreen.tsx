import { useEffect, useEffectEvent } from "react";
import { t } from "../../foundation/i18n/translate";
import { useRouteParams } from "../../routes/routes";
import { UserAvatar } from "../../uikit/UiKit";
import { acceptIncomingCall, declineIncomingCall, missIncomingCall } from "../oneToOne/answerCall";
import { type IncomingCallRecord, useCallStore } from "../state/callStore";
import { isStillRinging } from "../state/ringTime";
import { CALLER_AVATAR_SIZE, IncomingCallLayout } from "./IncomingCallLayout";
import { RING_LIMIT_MS, useRingDecision } from "./useRingDecision";

/** The navigator opens and closes this screen by the call store, so the screen only changes the store. */
export function IncomingCallScreen() {
  const opened = useRouteParams<"IncomingCall">();
  // A call that came as an update learns its caller's name and its deadline from the push that follows.
  const stored = useCallStore(({ incomingCall }) =>
    incomingCall?.callId === opened.callId ? incomingCall : null,
  );
  return <RingingCall key={opened.callId} call={stored ?? { ...opened, autoAccept: false }} />;
}

function RingingCall({ call }: { call: IncomingCallRecord }) {
  const { callId, callerId, callerName, expiresAt, autoAccept } = call;
  const ring = useRingDecision({
    expiresAt,
    maxMs: RING_LIMIT_MS,
    accept: () => acceptIncomingCall(call),
    decline: () => declineIncomingCall(callId),
    giveUp: () => missIncomingCall(callId),
  });

  const acceptAsPressed = useEffectEvent(() => {
    useCallStore.getState().setIncomingCall({ ...call, autoAccept: false });
    if (isStillRinging(expiresAt)) ring.onAccept();
  });
  useEffect(() => {
    if (autoAccept) acceptAsPressed();
  }, [autoAccept]);

  return (
    <IncomingCallLayout
      {...ring}
      decision={ring.decision ?? (autoAccept ? "accept" : null)}
      eyebrow={t("call.incomingEyebrow")}
      avatar={
        <UserAvatar
          userId={callerId}
          name={callerName}
          avatarId={call.callerAvatarId}
          size={CALLER_AVATAR_SIZE}
        />
      }
      title={callerName}
      subtitle={t(call.video ? "call.videoCallSubtitle" : "call.audioCallSubtitle")}
      acceptLabel={t("call.accept")}
    />
  );
}
