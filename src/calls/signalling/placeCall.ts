import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { updateRequired } from "../../foundation/errors/unknownVariant";
import { t } from "../../foundation/i18n/translate";
import type { PhoneCall } from "../../wire/phone";
import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { ensureCallPermissions } from "../oneToOne/callPermissions";
import { beginOngoingCall, releaseOngoingCallIfIdle } from "../oneToOne/ongoingCall";
import type { CallEvent, Callee, Report } from "./machine";

/** Asks the server for a call. Unless one runs afterwards, the user has been told why. */
export async function placeCall(callee: Callee, report: Report): Promise<void> {
  report(await place({ ...callee, name: callee.name || t("call.noName") }));
  releaseOngoingCallIfIdle();
}

async function place({ userId, name, video }: Callee): Promise<CallEvent> {
  try {
    if (!(await ensureCallPermissions(video))) return { type: "notPlaced" };
    beginOngoingCall(name, video);
    const call = await phoneApi.requestCall(userId, video);
    if (call.type === "phoneCallWaiting") return { type: "placed", call, peerName: name };
    if (call.type === "phoneCallDiscarded") return { type: "notPlaced", unavailableUserId: userId };
    await abandon(call);
  } catch (error) {
    alertFailure(error, t("call.startFailed"));
  }
  return { type: "notPlaced" };
}

type UnusableCall = Exclude<PhoneCall, { type: "phoneCallWaiting" | "phoneCallDiscarded" }>;

/** The callee's phone must not ring for a call that this one cannot show. */
async function abandon(call: UnusableCall): Promise<void> {
  const { id }: { id?: unknown } = call;
  try {
    if (id && typeof id === "string") await phoneApi.discardCall(id);
  } catch (error) {
    warnRequestFailed("[call] не удалось отбить звонок, который эта сборка не умеет показать:", error);
  }
  alertError(whyUnusable(call));
}

function whyUnusable(call: UnusableCall): string {
  switch (call.type) {
    case "phoneCallRequested":
    case "phoneCallAccepted":
    case "phoneCall":
      return t("call.startFailed");
    default:
      return updateRequired(call satisfies never, "phone.requestCall").message;
  }
}
