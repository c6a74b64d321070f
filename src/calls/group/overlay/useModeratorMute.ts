/*
 * Compares the store's request counter with the last one obeyed, and on a newer one mutes and
 * shows a toast.
 */
import { useEffect, useEffectEvent, useRef } from "react";
import { t } from "../../../foundation/i18n/translate";
import { toast } from "../../../uikit/modals/toast";
import { useCallStore } from "../../state/callStore";
import { shouldApplyMute } from "../rules";

/** Obeys each of a moderator's requests once. The user may switch the microphone on again. */
export function useModeratorMute(callId: string, connecting: boolean, mute: () => void): void {
  const tick = useCallStore(({ groupCallMute }) =>
    groupCallMute?.callId === callId ? groupCallMute.nonce : 0,
  );
  const applied = useRef(0);
  const muteNow = useEffectEvent(mute);

  useEffect(() => {
    // A request made while connecting stays unapplied, and the effect runs again when connecting
    // changes. With tick 2 and applied 0, one mute covers both requests.
    if (!shouldApplyMute({ tick, applied: applied.current, connecting })) return;
    applied.current = tick;
    muteNow();
    toast(t("groupCall.mutedByModerator"));
  }, [tick, connecting]);
}
