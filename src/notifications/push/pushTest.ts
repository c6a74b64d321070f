// The test tells whether a push wakes the app. Its whole state is one stored record, so that a push which
// arrives while the app is closed counts too.

import { t } from "../../foundation/i18n/translate";
import { isRecord, parseJson } from "../../foundation/json";
import { now as currentTime } from "../../platform/clock";
import { getItem, setItem } from "../../platform/keyValueStore";
import { devicesApi } from "../../session/device/devicesApi";
import { serverClock } from "../../session/serverClock";
import { showGeneralNotification } from "../notification";

/**
 * Both times are on the phone's clock. While receivedAt is missing, the push has not been noted as
 * arrived.
 */
export interface PushTestRecord {
  sendAt: number;
  receivedAt?: number;
}

export type PushTestStatus = { kind: "idle" | "ok" | "failed" } | { kind: "waiting"; sendAt: number };

export interface PushTestCopy {
  text: string;
  failed: boolean;
  button?: string;
  passed: boolean;
}

const RECORD_KEY = "pushTest_v1";
export const PUSH_TEST_TIMEOUT_MS = 60_000;
/** The server waits this long, so that the user can put the app away. */
const USUAL_DELAY_MS = 10_000;

const warnOfStorage = (error: unknown) => console.warn("[pushTest] хранилище недоступно:", error);

/**
 * Storage that cannot be read gives undefined, the same as a test that was never started. A
 * receivedAt that is not a number is dropped, so the test counts as unanswered.
 */
async function readRecord(): Promise<PushTestRecord | undefined> {
  const stored = await getItem(RECORD_KEY).then(parseJson, warnOfStorage);
  if (!isRecord(stored) || typeof stored.sendAt !== "number") return undefined;
  return {
    sendAt: stored.sendAt,
    receivedAt: typeof stored.receivedAt === "number" ? stored.receivedAt : undefined,
  };
}

/**
 * A failed write is only logged, so callers carry on as if it had worked.
 */
function writeRecord(record: PushTestRecord): Promise<void> {
  return setItem(RECORD_KEY, JSON.stringify(record)).catch(warnOfStorage);
}

/**
 * An arrival is checked before the time limit, so a push that comes late still turns "failed" into
 * "ok". With sendAt at 100,000 the test waits up to and including 160,000 and fails from 160,001.
 */
export function pushTestStatusOf(record: PushTestRecord | undefined, now: number): PushTestStatus {
  if (!record) return { kind: "idle" };
  if (record.receivedAt !== undefined) return { kind: "ok" };
  return now > record.sendAt + PUSH_TEST_TIMEOUT_MS
    ? { kind: "failed" }
    : { kind: "waiting", sendAt: record.sendAt };
}

export async function readPushTestStatus(now = currentTime()): Promise<PushTestStatus> {
  return pushTestStatusOf(await readRecord(), now);
}

export async function startPushTest(): Promise<PushTestStatus> {
  // If the request fails, this rejects before anything is written, and the previous result stays.
  const sendAt = serverClock.toPhoneTime((await devicesApi.sendTestPush()).data.sendAt);
  // The new record has no receivedAt, which clears the outcome of an earlier test. Without a
  // usable time from the server, the usual delay is counted from now.
  await writeRecord({ sendAt: Number.isFinite(sendAt) ? sendAt : currentTime() + USUAL_DELAY_MS });
  return readPushTestStatus();
}

/** Never rejects. */
export async function handlePushTest(background: boolean, receivedAt = currentTime()): Promise<void> {
  // Keeps the planned time if there is a record. Without one the arrival time fills both fields,
  // and the status is still "ok".
  await writeRecord({ sendAt: (await readRecord())?.sendAt ?? receivedAt, receivedAt });
  if (!background) return;
  await showGeneralNotification("[pushTest] не удалось показать уведомление:", {
    id: "push_test",
    title: t("pushTest.notifTitle"),
    body: t("pushTest.notifBody"),
    data: { type: "push_test" },
  });
}

/**
 * While waiting there is no button, because another start would overwrite the record that the
 * expected push is to complete.
 */
export function pushTestCopy({ kind }: PushTestStatus): PushTestCopy {
  const marks = { failed: kind === "failed", passed: kind === "ok" };
  if (kind === "idle") return { ...marks, text: t("pushTest.hint"), button: t("pushTest.start") };
  return {
    ...marks,
    text: t(`pushTest.${kind}`),
    button: kind === "waiting" ? undefined : t("pushTest.again"),
  };
}
