import { type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { withDeadline } from "../../foundation/async/withDeadline";
import { useLatest } from "../../foundation/useLatest";
import { now, setTimer, wait } from "../../platform/clock";
import { appConfig } from "../../session/config/appConfigStore";
import { DISCARD_HANGUP, phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import type { JitsiConferenceHandle } from "../conference/JitsiConference";
import { historyEntryOf, useCallHistoryStore } from "../state/callHistoryStore";
import { useCallStore } from "../state/callStore";
import { CLOSE_DELAY_MS, clearClosedCall, GOODBYE_WAIT_MS } from "../state/closing";
import { LATE_GRACE_MS } from "../state/ringTime";

/**
 * A call has many causes to end, often two at once, and ends once: the first cause wins.
 * `discard` tells the server, which an end that came from the server need not do.
 */
export function useFinishCall(
  callId: string,
  conference: RefObject<JitsiConferenceHandle | null>,
  talkStartedAt: number | undefined,
) {
  const [ending, setEnding] = useState(false);
  const finished = useRef<Promise<void>>(undefined);
  const talkStart = useLatest(talkStartedAt);

  async function finish(discard: boolean): Promise<void> {
    setEnding(true);
    conference.current?.close();
    await wait(CLOSE_DELAY_MS);
    if (discard) await withDeadline(tellServer(callId, talkStart.current), GOODBYE_WAIT_MS, undefined);
    const history = useCallHistoryStore.getState();
    if (historyEntryOf(callId)?.status === "ringing") history.markFinal(callId, "cancelled");
    else history.finalizeAnswered(callId);
    clearClosedCall(callId);
  }

  function finishCall(discard: boolean): Promise<void> {
    finished.current ??= finish(discard);
    return finished.current;
  }

  const endRequested = useCallStore((state) => state.endRequested);
  const obey = useEffectEvent(() => void finishCall(false));
  useEffect(() => {
    if (endRequested) obey();
  }, [endRequested]);

  // The server ends a call that nobody answers. Without a network its word never comes, and the tone would not stop.
  const giveUpRinging = useEffectEvent(() => {
    const isUnanswered = talkStartedAt === undefined && historyEntryOf(callId)?.status === "ringing";
    if (isUnanswered) void finishCall(true);
  });
  useEffect(() => setTimer(() => giveUpRinging(), appConfig().callRingTimeoutSec * 1000 + LATE_GRACE_MS), []);

  return { ending, finishCall };
}

async function tellServer(callId: string, talkStartedAt: number | undefined): Promise<void> {
  const durationSec =
    talkStartedAt === undefined ? undefined : Math.max(0, Math.floor((now() - talkStartedAt) / 1000));
  try {
    await phoneApi.discardCall(callId, DISCARD_HANGUP, durationSec);
  } catch (error) {
    warnRequestFailed(`[call] не удалось завершить звонок ${callId} на сервере:`, error);
  }
}
