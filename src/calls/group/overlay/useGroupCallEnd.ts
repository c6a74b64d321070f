/*
 * Ends a group call once, whichever cause comes first: the user hangs up, the room closes,
 * presence reports a reason, the store marks the call as ended, or the conversation stops naming
 * it. Each path leads to finishGroupCall, which keeps the promise of the first teardown and hands
 * it to later callers. A second flag, knowsWhy, is separate, so that a reason arriving during the
 * teardown can still be shown, but only one.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { withDeadline } from "../../../foundation/async/withDeadline";
import { extractApiError, getErrorCode } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { wait } from "../../../platform/clock";
import { toast } from "../../../uikit/modals/toast";
import { groupCallApi } from "../../api/groupCallApi";
import { warnRequestFailed } from "../../api/warnRequestFailed";
import { type ActiveGroupCall, useCallStore } from "../../state/callStore";
import { CLOSE_DELAY_MS, GOODBYE_WAIT_MS } from "../../state/closing";
import { useGroupCallStore } from "../groupCallStore";
import { type GoneReason, startGroupCallPresence, whyRoomClosed } from "../presence";
import { liveDisappearVerdict } from "../rules";

/** "local" sends no request: the server knows already. */
type CloseMode = "leave" | "endForAll" | "local";

const TEXT_OF_REASON = {
  ended: "groupCall.endedToast",
  removed: "groupCall.removedToast",
  replaced: "groupCall.replacedOnOtherDevice",
} as const satisfies Record<GoneReason, string>;

/**
 * Request errors are caught here, so a failed goodbye does not keep tearDown from leaving the
 * call. Only a failed end for all is shown to the user; a failed leave is just logged.
 */
async function tellServer(callId: string, mode: CloseMode): Promise<void> {
  try {
    if (mode === "endForAll") await groupCallApi.discard(callId);
    if (mode === "leave") await groupCallApi.leave(callId);
  } catch (error) {
    if (mode === "endForAll") toast(extractApiError(error, t("groupCall.endFailed")));
    else warnRequestFailed(`[groupCall] выход из ${callId} не дошёл до сервера:`, error);
  }
}

async function tearDown({ id, conversationId }: ActiveGroupCall, mode: CloseMode): Promise<void> {
  await wait(CLOSE_DELAY_MS);
  await withDeadline(tellServer(id, mode), GOODBYE_WAIT_MS, undefined);
  void useGroupCallStore.getState().refresh(conversationId);
  useCallStore.getState().leaveGroupCall(id);
}

/** A group call has many causes of its end, and ends once: the first cause decides what the server is told. */
export function useGroupCallEnd(call: ActiveGroupCall, closeConference: () => void) {
  const [ending, setEnding] = useState(false);
  // A ref and not state, because a second cause may come before the next render.
  const closing = useRef<Promise<void>>(undefined);
  const knowsWhy = useRef(false);
  const hasServerEndedIt = useCallStore((state) => state.groupCallEndedId === call.id);

  function finishGroupCall(mode: CloseMode): Promise<void> {
    if (!closing.current) {
      // This is set first, because closing the conference may report back at once.
      closing.current = tearDown(call, mode);
      setEnding(true);
      closeConference();
    }
    return closing.current;
  }

  function hangUp(mode: "leave" | "endForAll"): Promise<void> {
    // The user knows the reason already, so a later "ended" shows no toast.
    knowsWhy.current = true;
    return finishGroupCall(mode);
  }

  /** The room often closes a moment before the reason arrives, and the user should still learn it. */
  function endAsGone(reason: GoneReason): void {
    if (!knowsWhy.current) toast(t(TEXT_OF_REASON[reason]));
    knowsWhy.current = true;
    void finishGroupCall("local");
  }

  function onRoomClosed(): void {
    // This must precede finishGroupCall, which sets closing and would make the check fail. If a
    // reason comes back, endAsGone shows it, but its "local" no longer changes the mode, which
    // stays "leave".
    if (!closing.current) void whyRoomClosed(call.id).then((reason) => reason && endAsGone(reason));
    void finishGroupCall("leave");
  }

  const onGone = useEffectEvent(endAsGone);

  // Once ending is set, the cleanup stops the pings, so the teardown gets no further reports from
  // them.
  useEffect(() => (ending ? undefined : startGroupCallPresence(call.id, onGone)), [call.id, ending]);

  useEffect(() => {
    if (hasServerEndedIt) onGone("ended");
  }, [hasServerEndedIt]);

  useVanishedCallCheck(call, () => endAsGone("ended"));

  return { ending, hangUp, onRoomClosed };
}

/** When the conversation stops naming the call, the server is asked whether it has really ended. */
function useVanishedCallCheck({ id, conversationId }: ActiveGroupCall, onEnded: () => void): void {
  const liveId = useGroupCallStore((state) => state.live[conversationId]?.callId);
  const wasLive = useRef(false);
  const reportEnd = useEffectEvent(onEnded);

  useEffect(() => {
    // Read before the next line overwrites it. A call that the store has not named yet is not
    // vanished: wasLive is still false.
    const hasVanished = wasLive.current && liveId !== id;
    wasLive.current = liveId === id;
    if (!hasVanished) return;

    // The answer is dropped if the call is named again, or the screen goes away, while the request
    // runs.
    let isCurrent = true;
    void groupCallApi
      .getById(id)
      .then(
        (state) => ({ state }),
        (error) => ({ errorCode: getErrorCode(error) }),
      )
      .then((outcome) => isCurrent && liveDisappearVerdict(outcome) === "leave" && reportEnd());
    return () => {
      isCurrent = false;
    };
  }, [liveId, id]);
}
