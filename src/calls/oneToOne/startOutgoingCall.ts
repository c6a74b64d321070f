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

/** The server may have the request already. Then the call is hung up as soon as it answers. */
export function takeBackOutgoingCall(): void {
  const { dialling } = useCallStore.getState();
  if (!dialling) return;
  reportCall({ type: "takenBack", diallingId: dialling.id });
  releaseOngoingCallIfIdle();
}
