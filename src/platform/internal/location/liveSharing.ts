// This is the service that reports the position while the user shares it. It lives as long as the page does.
import { now, setBackgroundTimer } from "../../clock";
import { onKill } from "../lifetime";
import { runTask } from "../tasks";
import {
  type Fix,
  LIVE_LOCATION_TASK,
  type LiveLocationEvent,
  type PositionSource,
  type SharingNotice,
} from "./records";
import { openSharingNotification } from "./sharingNotification";

const MIN_GAP_MS = 5000;
/**
 * A browser reports only changes. The last position is therefore repeated, or someone who stands still would
 * go stale, and so would a move that came too soon for the app to post it.
 */
const REPEAT_MS = 30_000;

interface Service {
  notice: SharingNotice;
  apply(notice: SharingNotice): void;
  stop(): void;
}

let running: Service | undefined;

function send(event: LiveLocationEvent): void {
  runTask(LIVE_LOCATION_TASK, event).catch((error) => console.warn("[live] an event was not taken:", error));
}

/** Passes the latest position on: soon after a change, but never in quick succession, and again when nothing changes. */
function createReporter() {
  let latest: Fix | undefined;
  let reportedAt = Number.NEGATIVE_INFINITY;
  let cancel: (() => void) | undefined;

  function reportIn(delayMs: number): void {
    cancel?.();
    if (delayMs <= 0) report();
    else cancel = setBackgroundTimer(report, delayMs);
  }

  function report(): void {
    if (!latest) return;
    reportedAt = now();
    reportIn(REPEAT_MS);
    send({ type: "position", ...latest, ts: reportedAt });
  }

  return {
    take(fix: Fix): void {
      latest = fix;
      reportIn(reportedAt + MIN_GAP_MS - now());
    },
    repeat: () => reportIn(0),
    stop: () => cancel?.(),
  };
}

function createService(source: PositionSource, first: SharingNotice): Service {
  const reporter = createReporter();
  const stopWatching = source.watch(reporter.take, () => send({ type: "failed" }));
  const notification = openSharingNotification(() => send({ type: "stopAll" }));
  const forgetKill = onKill(stopLiveSharing);
  let cancelExpiry: (() => void) | undefined;

  // A timer may fire a moment early, and the app would then find nothing that has run out.
  function expireAt(untilMs: number): void {
    cancelExpiry?.();
    const check = () => (now() < untilMs ? expireAt(untilMs) : send({ type: "expired" }));
    cancelExpiry = setBackgroundTimer(check, Math.max(0, untilMs - now()));
  }

  const service: Service = {
    notice: first,
    apply(notice) {
      service.notice = notice;
      expireAt(notice.untilMs);
      notification.show(notice);
      reporter.repeat();
    },
    stop() {
      stopWatching();
      reporter.stop();
      cancelExpiry?.();
      notification.close();
      forgetKill();
    },
  };
  expireAt(first.untilMs);
  notification.show(first);
  return service;
}

export function startLiveSharing(source: PositionSource, notice: SharingNotice): void {
  if (running) running.apply(notice);
  else running = createService(source, notice);
}

export function updateLiveSharing(change: Omit<SharingNotice, "channelName">): boolean {
  running?.apply({ ...running.notice, ...change });
  return running !== undefined;
}

export function stopLiveSharing(): void {
  running?.stop();
  running = undefined;
}

export const runningNotice = () => running?.notice;
