import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { now, wait } from "../../platform/clock";
import { setCredential } from "../../platform/credentialStore";
import { appVersion, os } from "../../platform/device";
import { useAuthStore } from "../../session/account/authStore";
import { oneRunPerStay, type Stay } from "../../session/account/stay";
import { deviceTitleForServer, getOrCreateDeviceId } from "../../session/device/deviceId";
import type { LinkToken } from "../../wire/linking";
import type { ReadyTransfer } from "../../wire/transfer";
import type { ArchiveCounts } from "../backup/archive/format";
import { forgetPrivateKey, readPrivateKey, receiveHistory } from "../transfer/historyTransfer";
import { createTransferKeyPair } from "../transfer/transferKeys";
import { HistoryNotSentError } from "../transfer/untilTaken";
import { deviceLinkApi } from "./deviceLinkApi";
import { useDeviceLinkStore } from "./deviceLinkStore";
import { buildLinkQr } from "./linkCodes";

const KEY_SERVICE = "com.dozezer.linkTransfer";
const HISTORY_POLL_MS = 3000;
/** After this long the phone has probably been closed, or its line is very slow. */
const OVERDUE_AFTER_MS = 15 * 60_000;
const OVERDUE_POLL_MS = 30_000;

export interface LinkSession extends LinkToken {
  qr: string;
}

/** One pair serves every code that is shown until the device is linked. A pair that was not stored is dropped. */
let publicKeyOfPair: Promise<string> | undefined;

async function storeNewPair(): Promise<string> {
  const { publicKey, privateKey } = await createTransferKeyPair();
  await setCredential(KEY_SERVICE, "link", privateKey);
  return publicKey;
}

export async function startLinkSession(): Promise<LinkSession> {
  publicKeyOfPair ??= storeNewPair().catch((error: unknown) => {
    publicKeyOfPair = undefined;
    throw error;
  });
  const publicKey = await publicKeyOfPair;
  const { data } = await deviceLinkApi.exportToken({
    deviceId: await getOrCreateDeviceId(),
    kind: "tablet",
    platform: os === "ios" ? "ios" : "android",
    deviceName: deviceTitleForServer(),
    appVersion: appVersion(),
    publicKey,
  });
  return { ...data, qr: buildLinkQr(data.token, publicKey) };
}

/** When it gives "linked", the device is signed in. */
export async function pollLinkSession(session: LinkSession): Promise<"waiting" | "expired" | "linked"> {
  const { data } = await deviceLinkApi.importToken(session.token, session.secret);
  if (data.type === "auth.linkTokenWaiting") return "waiting";
  if (data.type === "auth.linkTokenExpired") return "expired";
  if (data.type !== "auth.authorization") return unknownVariant(data, "auth.importLinkToken", "waiting");

  publicKeyOfPair = undefined;
  const { user, tokens, deviceRole } = data;
  await useAuthStore
    .getState()
    .setAuth(user, tokens.accessToken, tokens.refreshToken, { linked: true, deviceRole });
  return "linked";
}

/** Waits for the history that the primary phone sends, and imports it. Gives null when none will come. */
export const takeLinkTransfer = oneRunPerStay(async (stay): Promise<ArchiveCounts | null> => {
  const privateKey = await readPrivateKey(KEY_SERVICE);
  // The history was taken or given up before. The server does not hear of that, and offers it for weeks.
  if (!privateKey) return null;

  const store = () => (stay.isOver ? undefined : useDeviceLinkStore.getState());
  store()?.setIncoming("waiting");
  try {
    const transfer = await awaitTransfer(stay, () => store()?.setIncoming("overdue"));
    if (!transfer) return null;
    store()?.setIncoming("importing");
    const counts = await receiveHistory(stay, {
      transfer,
      findAgain: findTransfer,
      privateKey,
      onProgress: (progress) => store()?.setProgress(progress),
    });
    await forgetPrivateKey(KEY_SERVICE);
    console.log(`[link] история с телефона: чатов ${counts.conversations}, сообщений ${counts.messages}`);
    return counts;
  } finally {
    store()?.setIncoming("idle");
    store()?.setProgress(null);
  }
});

/** Without the key, a later start does not try again. It never fails. */
export const giveUpLinkTransfer = () => forgetPrivateKey(KEY_SERVICE);

async function findTransfer(): Promise<ReadyTransfer | undefined> {
  const { data } = await deviceLinkApi.getTransfer();
  return "downloadUrl" in data ? data : undefined;
}

/** A phone that was closed sends the history when it is opened again, so the wait lasts for as long as the server's. */
async function awaitTransfer(stay: Stay, onOverdue: () => void): Promise<ReadyTransfer | undefined> {
  const overdueAt = now() + OVERDUE_AFTER_MS;
  while (!stay.isOver) {
    const { data } = await deviceLinkApi.getTransfer();
    if (stay.isOver) break;
    const isOverdue = now() > overdueAt;
    if (data.type === "account.linkTransferNone") {
      // Whoever has waited for so long is told that nothing came.
      if (isOverdue) throw new HistoryNotSentError();
      break;
    }
    if (data.type !== "account.linkTransferWaiting") return data;
    if (isOverdue) onOverdue();
    await wait(isOverdue ? OVERDUE_POLL_MS : HISTORY_POLL_MS);
  }
  return undefined;
}
