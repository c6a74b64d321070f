import type { ChatDb } from "../../../chatdata/db/chatDb";
import type { HealRequest } from "../../../chatdata/model/bookkeeping";
import { encodeResendRequestEnvelope, encodeRoomKeyRequestEnvelope } from "../../../content/envelope/encode";
import { errorMessageOf } from "../../../foundation/errors/errorMessage";
import type { DeviceAddress } from "../../../wire/records";
import { isHubDisconnected, isHubNetworkUnavailable } from "../../hub/hubErrors";
import {
  afterStage,
  groupStageCount,
  isGivenUp,
  OWN_DEVICES_STAGE,
  OWNER_STAGE,
  participantsForStage,
  REQUESTS_PER_SENDER,
  RESEND_MAX_MESSAGES,
  SENDER_PAUSE_MS,
} from "./healRules";

export type TickReason = "start" | "connected" | "missing" | "timer" | "owner-online" | "manual";

/** What the self-heal needs of a running protocol. */
export interface HealEnvironment {
  isConnected(): boolean;
  myUserId(): string;
  myDeviceId(): Promise<string>;
  /** With `force` the server is asked again. */
  devicesOf(userId: string, force: boolean): Promise<readonly { deviceId: string }[]>;
  participants(conversationId: string): string[];
  sendAddressed(conversationId: string, userId: string, deviceId: string, plaintext: string): Promise<void>;
  onGivenUp(request: HealRequest): Promise<void>;
}

export interface Sweep {
  db: ChatDb;
  environment: HealEnvironment;
  now(): number;
  reason: TickReason;
  /** Counts the requests for the messages of one sender. */
  takeTurn(ownerId: string): boolean;
}

/**
 * Takes every request that is due one step further. It is given up by the time at which it was due, so a phone that was
 * away for weeks asks once more.
 */
export async function runDue(sweep: Sweep): Promise<void> {
  const { db, now, takeTurn } = sweep;
  const startedAt = now();
  for (const request of await db.getDueHealRequests(startedAt, REQUESTS_PER_SENDER)) {
    if (isGivenUp(request.createdAt, request.nextAt)) await giveUp(sweep, request);
    else if (takeTurn(request.ownerId)) await runRequest(sweep, request);
  }
  await db.postponeHealRequests(startedAt, now() + SENDER_PAUSE_MS);
}

/** The request stays in the table, so that a key which comes even later is still accepted. */
async function giveUp({ db, environment }: Sweep, request: HealRequest): Promise<void> {
  await db.markHealGivenUp(request.id);
  console.warn(`[heal] ${request.id} — 14 суток без ответа, сдаюсь`);
  await environment
    .onGivenUp(request)
    .catch((error) => console.warn(`[heal] ${request.id}: плейсхолдеры не обновлены:`, error));
}

async function runRequest(sweep: Sweep, request: HealRequest): Promise<void> {
  const { db, environment, now, reason } = sweep;
  const { id, kind, conversationId, ownerId, round } = request;
  const encode = await requestPlaintext(db, request);
  if (!encode) return db.deleteHealRequest(id);

  const members = kind === "group" ? environment.participants(conversationId) : [];
  const others = members.filter((userId) => userId !== ownerId && userId !== environment.myUserId());
  const stageCount = kind === "group" ? groupStageCount(others.length) : 1;
  // The group may have shrunk since the last step, and a stage with nobody to ask costs no pause.
  let stage = Math.min(request.stage, stageCount - 1);
  let targets = await stageTargets(environment, stage, ownerId, others);
  while (targets.length === 0 && stage + 1 < stageCount) {
    stage += 1;
    targets = await stageTargets(environment, stage, ownerId, others);
  }

  const sent = await askAll(environment, request, targets, encode(`${id}#${round}.${stage}`));
  console.log(`[heal] ${id} — стадия ${stage}, раунд ${round} (${reason}): ${sent}/${targets.length} устр.`);
  const next = afterStage({ stage, round }, stageCount, now());
  await db.updateHealSchedule(id, next.stage, next.round, next.nextAt);
}

/**
 * Returns a function that builds the request's envelope from a request id, or nothing when there is nothing
 * left to ask for.
 */
async function requestPlaintext(db: ChatDb, request: HealRequest) {
  const { kind, conversationId, ownerId, senderKey, sessionId, fromIndex } = request;
  if (kind === "group") {
    if (!senderKey || !sessionId) return undefined;
    if ((await db.countUndecryptableFor(conversationId, { senderKey, sessionId })) === 0) return undefined;
    return (requestId: string) =>
      encodeRoomKeyRequestEnvelope(conversationId, requestId, senderKey, sessionId, fromIndex ?? 0);
  }
  const times = await db.newestUndecryptableTimes(conversationId, ownerId, RESEND_MAX_MESSAGES);
  if (times.length === 0) return undefined;
  return (requestId: string) => encodeResendRequestEnvelope(conversationId, requestId, times);
}

async function stageTargets(
  environment: HealEnvironment,
  stage: number,
  ownerId: string,
  others: readonly string[],
): Promise<DeviceAddress[]> {
  if (stage === OWNER_STAGE) return devicesToAsk(environment, ownerId, true);
  if (stage === OWN_DEVICES_STAGE) return devicesToAsk(environment, environment.myUserId(), true);
  const lists = participantsForStage(stage, others).map((userId) => devicesToAsk(environment, userId, false));
  return (await Promise.all(lists)).flat();
}

/**
 * A request that could not leave for want of a connection has not been made: the sweep ends, and the request stays due.
 * Any other failure is only logged.
 */
function noteFailure(warning: string, error: unknown): void {
  console.warn(warning, error);
  if (isHubDisconnected(error) || isHubNetworkUnavailable(errorMessageOf(error))) throw error;
}

/** This device is never asked, even when the missing message is the user's own. */
async function devicesToAsk(environment: HealEnvironment, userId: string, fresh: boolean) {
  try {
    const devices = await environment.devicesOf(userId, fresh);
    const thisDeviceId = userId === environment.myUserId() ? await environment.myDeviceId() : undefined;
    return devices
      .filter(({ deviceId }) => deviceId !== thisDeviceId)
      .map(({ deviceId }) => ({ userId, deviceId }));
  } catch (error) {
    noteFailure(`[heal] устройства ${userId} не получены:`, error);
    return [];
  }
}

/** Completes with the number of devices that the request went out to. */
async function askAll(
  environment: HealEnvironment,
  { id, conversationId }: HealRequest,
  targets: readonly DeviceAddress[],
  plaintext: string,
): Promise<number> {
  let sent = 0;
  for (const { userId, deviceId } of targets) {
    try {
      await environment.sendAddressed(conversationId, userId, deviceId, plaintext);
      sent += 1;
    } catch (error) {
      noteFailure(`[heal] ${id}: запрос ${userId}:${deviceId} не ушёл:`, error);
    }
  }
  return sent;
}
