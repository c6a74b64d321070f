import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { useCallHistoryStore } from "./callHistoryStore";

/** Loads the history, and hangs up what the end of the last run has cut off: the other side would ring or wait on. */
export async function hangUpCutOffCalls(): Promise<void> {
  const history = useCallHistoryStore.getState();
  await history.hydrate();
  for (const callId of history.takeCutOff()) {
    await phoneApi
      .discardCall(callId)
      .catch((error) => warnRequestFailed(`[call] не удалось завершить прерванный звонок ${callId}:`, error));
  }
}
