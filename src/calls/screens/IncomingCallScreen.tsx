/*
 * Shows a ringing call between two and reports the user's answer to the signalling. The ring comes
 * from the call store, and useLastRing keeps the last one on show after it has left. Accepting is
 * followed through the store's record, while declining is remembered here.
 */
import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { UserAvatar } from "../../uikit/UiKit";
import { reportCall } from "../signalling/runner";
import { type IncomingCallRecord, useCallStore } from "../state/callStore";
import { CALLER_AVATAR_SIZE, IncomingCallLayout } from "./IncomingCallLayout";
import { useLastRing } from "./useLastRing";

/** The navigator opens and closes this screen by the call store. */
export function IncomingCallScreen() {
  // The key gives each call a fresh RingingCall, so a decline of one call does not show on the
  // next.
  const call = useLastRing(useCallStore((state) => state.incomingCall));
  return call && <RingingCall key={call.callId} call={call} />;
}

function RingingCall({ call }: { call: IncomingCallRecord }) {
  const { callId, callerId, callerName } = call;
  // A decline takes the ring out of the store, and the kept record says nothing of it, so the
  // screen must remember it while it slides away.
  const [isDeclined, setDeclined] = useState(false);
  // Read from the store and not from the press, so the buttons come back by themselves when a
  // refused permission sets the call ringing again.
  const decision = call.isBeingAnswered ? "accept" : null;

  function decline(): void {
    setDeclined(true);
    reportCall({ type: "declined", callId });
  }

  return (
    <IncomingCallLayout
      decision={isDeclined ? "reject" : decision}
      onAccept={() => reportCall({ type: "accepted", callId })}
      onDecline={decline}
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
