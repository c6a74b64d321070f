import { untilDone } from "../../foundation/async/retries";
import type { Stop } from "../../foundation/async/stop";
import { extractApiError } from "../../foundation/errors/apiError";
import { isRefusal } from "../../foundation/errors/errorBody";
import { t } from "../../foundation/i18n/translate";
import { now, wait } from "../../platform/clock";
import { createDebts } from "../../session/account/debts";
import { currentStay, oneRunPerStay, type Stay } from "../../session/account/stay";
import type { LinkRequest, LinkState } from "../../wire/linking";
import { noteRecoveryKeyShown } from "../backup/keys/recoveryKeyStorage";
import type { BackupProgress } from "../backup/progress";
import { sendHistory } from "../transfer/historyTransfer";
import { deviceLinkApi } from "./deviceLinkApi";
import { type HistoryFailed, type LinkPhoneStage, useDeviceLinkStore } from "./deviceLinkStore";
import { isLinkKeyTrusted, LINK_POLL_MS, type ScannedLink } from "./linkCodes";
import {
  forgetWaitingTablet,
  noteWaitingTablet,
  type WaitingTablet,
  type WaitingTablets,
  waitingTablets,
} from "./waitingTablet";

const KEYS_WAIT_MS = 120_000;

/** A tablet that has not heard that no history will come waits for it for a whole day. */
export const owedSkips = createDebts("owedLinkSkips", (linkId) => deviceLinkApi.setTransfer(linkId, null));

export interface ResolvedLinkRequest {
  request: LinkRequest;
  /** It is null when the code was typed. */
  qrKey: string | null;
}

/**
 * Lets a tablet in and sends it its chats, or only the latter. Once a newer run of the screen has begun, or it was
 * abandoned, it shows nothing any more.
 */
interface Run {
  stay: Stay;
  waiting: WaitingTablets;
  /** It is known once the server has accepted the link. */
  linkId?: string;
  api: typeof deviceLinkApi;
  isCurrent(): boolean;
  show(stage: LinkPhoneStage): void;
  report(progress: BackupProgress | null): void;
}

let currentRun: Run | undefined;

/** For what an earlier run of the app has left: no screen shows it, and nobody can abandon it. */
function unseenRun(): Run {
  const stay = currentStay();
  const nowhere = () => undefined;
  return {
    stay,
    waiting: waitingTablets(),
    api: stay.guard(deviceLinkApi),
    isCurrent: () => true,
    show: nowhere,
    report: nowhere,
  };
}

function startRun(linkId?: string): Run {
  const isCurrent = () => currentRun === run;
  const store = () => (isCurrent() ? useDeviceLinkStore.getState() : undefined);
  const run: Run = {
    ...unseenRun(),
    linkId,
    isCurrent,
    show: (stage) => store()?.setPhoneStage(stage),
    report: (progress) => store()?.setProgress(progress),
  };
  currentRun = run;
  return run;
}

export async function resolveLinkRequest(
  source: { scanned: ScannedLink } | { code: string },
): Promise<ResolvedLinkRequest> {
  const isScanned = "scanned" in source;
  const { data } = await deviceLinkApi.getRequest(isScanned ? { token: source.scanned.token } : source);
  return { request: data, qrKey: isScanned ? source.scanned.publicKey : null };
}

export async function approveLink({ request, qrKey }: ResolvedLinkRequest): Promise<void> {
  const run = startRun();
  const fail = (message: string) => run.show({ kind: "failed", message });
  if (!isLinkKeyTrusted(qrKey, request.publicKey)) return fail(t("deviceLink.keyMismatch"));

  run.show({ kind: "waitingDevice" });
  const { publicKey } = request;
  // The phone may be closed before it hears that the tablet is in.
  await noteWaitingTablet(run.waiting, { linkId: request.linkId, publicKey });
  // A tablet can show it too.
  await noteRecoveryKeyShown(run.stay.userId);
  try {
    run.linkId = (await run.api.accept(request.linkId)).data.linkId;
  } catch (error) {
    return fail(extractApiError(error, t("deviceLink.acceptFailed")));
  }
  const { linkId } = run;
  if (!run.isCurrent()) return skipHistory(run);

  const tablet = { linkId, publicKey };
  await noteWaitingTablet(run.waiting, tablet);
  const outcome = await awaitKeys(run, linkId);
  if (outcome === "ready") await deliver(run, tablet);
  else if (outcome === "noKeys") run.show({ ...tablet, kind: "historyFailed", reason: "noKeys" });
  else fail(t("deviceLink.deviceDidNotJoin"));
}

export async function retryHistory(stage: HistoryFailed): Promise<void> {
  const run = startRun(stage.linkId);
  if (stage.reason === "noKeys") {
    run.show({ kind: "waitingDevice" });
    if ((await awaitKeys(run, stage.linkId)) !== "ready") return run.show(stage);
  }
  await deliver(run, stage);
}

/** The tablet that it has let in gets no history. */
export function abandonLinkRun(): void {
  const run = currentRun;
  currentRun = undefined;
  if (run) void skipHistory(run);
}

/**
 * Sends the chats to tablets that were let in and left waiting, as when the phone was closed or had no connection. It goes
 * on until none waits any more, and must not begin while a screen lets a tablet in.
 */
export function sendOwedHistory(): Stop {
  return untilDone(sendToWaitingTablets, "[link] история ещё не у всех привязанных устройств:");
}

/** What is being sent goes on when this is stopped, so the next start joins it. */
const sendToWaitingTablets = oneRunPerStay(async () => {
  const run = unseenRun();
  await Promise.all((await run.waiting.read()).map((tablet) => deliverIfReady(run, tablet)));
  if (run.waiting.known.length > 0) throw new Error("a tablet still waits for its chats");
});

async function deliverIfReady(run: Run, tablet: WaitingTablet): Promise<void> {
  const state = await readState(run, tablet.linkId);
  if (state?.keysReady) await deliver(run, tablet);
  else if (state?.status === "expired") await forgetWaitingTablet(run.waiting, tablet.linkId);
}

/** Ends the tablet's wait. It never fails. */
async function skipHistory({ stay, waiting, linkId }: Run): Promise<void> {
  if (!linkId || stay.isOver) return;
  await forgetWaitingTablet(waiting, linkId);
  await owedSkips.owe([linkId]);
}

/** A history that was built before the tablet has keys would miss the messages that come in between. */
async function awaitKeys(run: Run, linkId: string): Promise<"ready" | "noKeys" | "expired"> {
  const deadline = now() + KEYS_WAIT_MS;
  let last: LinkState | undefined;
  while (now() < deadline && run.isCurrent()) {
    last = (await readState(run, linkId)) ?? last;
    if (last?.status === "expired" || !run.isCurrent()) break;
    if (last?.status === "linked" && last.keysReady) return "ready";
    await wait(LINK_POLL_MS);
  }
  return last?.status === "linked" ? "noKeys" : "expired";
}

/** Without an answer nothing is known. A link about which the server refuses to speak is none any more. */
async function readState({ api }: Run, linkId: string): Promise<LinkState | undefined> {
  try {
    return (await api.getState(linkId)).data;
  } catch (error) {
    console.warn("[link] состояние привязки не прочиталось:", error);
    return isRefusal(error) ? { status: "expired", keysReady: false } : undefined;
  }
}

/** It never fails. The tablet waits on until it has its chats, or the server refuses them. */
async function deliver(run: Run, tablet: WaitingTablet): Promise<void> {
  run.show({ kind: "sending" });
  try {
    await send(run, tablet);
    run.show({ kind: "done" });
  } catch (error) {
    console.warn("[link] историю на привязанное устройство отправить не удалось:", error);
    run.show({ ...tablet, kind: "historyFailed", reason: "send" });
    if (!isRefusal(error)) return;
  } finally {
    run.report(null);
  }
  await forgetWaitingTablet(run.waiting, tablet.linkId);
}

function send({ stay, api, isCurrent, report }: Run, { linkId, publicKey }: WaitingTablet): Promise<void> {
  return sendHistory(stay, {
    publicKey,
    getUploadUrl: (size) => api.getTransferUploadUrl(linkId, size),
    // The server has been told that an abandoned link gets no history, and that must stay the last word.
    announce: async (transfer) => isCurrent() && api.setTransfer(linkId, transfer),
    onProgress: report,
  });
}
