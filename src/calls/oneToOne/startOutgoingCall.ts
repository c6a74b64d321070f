import { t } from "../../foundation/i18n/translate";
import { newRandomId } from "../api/randomId";
import { reportCall } from "../signalling/runner";
import { useCallStore } from "../state/callStore";
import { releaseOngoingCallIfIdle } from "./ongoingCall";

/** Calls somebody, or tells the user why that cannot be done. A press that comes while a call is being placed does nothing. */
export function startOutgoingCall(userId: string, name: string, video: boolean): void {
  const call = { id: newRandomId(), userId, name: name || t("call.noName"), video };
  reportCall({ type: "dialled", call });
}

/** For a call that the server has not answered yet. It may have the request already, and then its call is left at once. */
export function takeBackCall(): void {
  const { dialling, joining } = useCallStore.getState();
  if (dialling) reportCall({ type: "takenBack", diallingId: dialling.id });
  if (joining) useCallStore.setState({ joining: null });
  releaseOngoingCallIfIdle();
}
