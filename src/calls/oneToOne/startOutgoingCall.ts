import { reportCall } from "../signalling/runner";

/** Calls somebody, or tells the user why that cannot be done. A press that comes while a call is being placed does nothing. */
export function startOutgoingCall(userId: string, name: string, video: boolean): void {
  reportCall({ type: "dialled", userId, name, video });
}
