import { catchUp } from "../../engine/updates/updatesService";
import { withDeadline } from "../../foundation/async/withDeadline";
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { updateRequired } from "../../foundation/errors/unknownVariant";
import { t } from "../../foundation/i18n/translate";
import { createSerialQueue } from "../../platform/serialQueue";
import type { PhoneCall } from "../../wire/phone";
import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { ensureCallPermissions } from "../oneToOne/callPermissions";
import { beginOngoingCall, releaseOngoingCallIfIdle } from "../oneToOne/ongoingCall";
import { type Dialling, useCallStore } from "../state/callStore";
import type { CallEvent, Report } from "./machine";

// The server ends a device's call when it asks for the next one. A request that comes late must not end a newer call.
const inTurn = createSerialQueue();

/** How long a refusal waits for the ring of a callee who is calling at the same time. */
const RING_WAIT_MS = 3000;

/** Asks the server for a call. Unless one runs afterwards, the user has been told why. */
export async function placeCall(dialling: Dialling, report: Report): Promise<void> {
  report(await place(dialling));
  releaseOngoingCallIfIdle();
}

async function place({ id, userId, name, video }: Dialling): Promise<CallEvent> {
  const notPlaced: CallEvent = { type: "notPlaced", diallingId: id };
  const isWanted = () => useCallStore.getState().dialling?.id === id;
  try {
    if (!(await ensureCallPermissions(video)) || !isWanted()) return notPlaced;
    beginOngoingCall(name, video);
    const call = await inTurn(() => (isWanted() ? phoneApi.requestCall(userId, video, id) : undefined));
    if (!call) return notPlaced;
    if (call.type === "phoneCallWaiting") return { type: "placed", diallingId: id, call, peerName: name };
    if (call.type === "phoneCallDiscarded") {
      await withDeadline(catchUp("mutation"), RING_WAIT_MS, undefined);
      return { ...notPlaced, unavailableUserId: userId };
    }
    await hangUp(call);
    if (isWanted()) alertError(whyUnusable(call));
  } catch (error) {
    if (isWanted()) alertFailure(error, t("call.startFailed"));
  }
  return notPlaced;
}

type UnusableCall = Exclude<PhoneCall, { type: "phoneCallWaiting" | "phoneCallDiscarded" }>;

/** The callee's phone must not ring for a call that this one cannot show. */
async function hangUp(call: UnusableCall): Promise<void> {
  const { id }: { id?: unknown } = call;
  try {
    if (id && typeof id === "string") await phoneApi.discardCall(id);
  } catch (error) {
    warnRequestFailed("[call] не удалось отбить звонок, который эта сборка не умеет показать:", error);
  }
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
