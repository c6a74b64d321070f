import { groupCallApi } from "../api/groupCallApi";
import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { hideOngoingCall } from "../oneToOne/ongoingCall";
import { useCallStore } from "./callStore";

/** Ends the active call without its screen, for when that screen cannot be loaded. */
export function abandonCall(): void {
  const { activeCall, clearCall } = useCallStore.getState();
  if (!activeCall) return;
  const { id, type } = activeCall;
  const request = type === "groupCall" ? groupCallApi.leave(id) : phoneApi.discardCall(id);
  request.catch((error) => warnRequestFailed(`[call] не удалось завершить звонок ${id} на сервере:`, error));
  clearCall();
  hideOngoingCall();
}
