// This folder keeps the notices that the service writes to an account, and signs them.

import { createPublicKey, randomUUID, sign } from "node:crypto";
import type { InputOf } from "../../src/wire/api";
import { buildCanonical, type ServiceHistoryPage, type ServiceNotice } from "../../src/wire/service";
import type { Backend } from "../backend";
import { iso } from "../core/time";
import { pushToAccount } from "../push/pushes";
import type { Account, NoticeHistory } from "../state/account";
import { appendUpdate } from "../updates/log";

/**
 * A larger limit is cut to this without a refusal.
 */
const MAX_PAGE_SIZE = 100;

/**
 * What the writer of a notice supplies; postNotice fills in the fields left out here.
 */
export type NoticeDraft = Omit<ServiceNotice, "id" | "userId" | "createdAt" | "seq" | "signature">;

const emptyHistory = (): NoticeHistory => ({ messages: [], startSeq: 0, lastReadSeq: 0 });

/**
 * With no messages left, startSeq stands in for the newest. After 1 to 3 are cleared it is 3, so
 * the next notice gets 4 and no number is given twice.
 */
const newestSeq = ({ messages, startSeq }: NoticeHistory) => messages.at(-1)?.seq ?? startSeq;

const unpadded = (bytes: Buffer) => bytes.toString("base64").replaceAll("=", "");

/** In unpadded Base64, as the app takes it. */
export function noticePublicKey({ state }: Backend): string {
  // In the JWK form, x is the raw public key in Base64url, so it is decoded and then encoded in
  // the other alphabet.
  const { x = "" } = createPublicKey(state.secrets.noticeKey).export({ format: "jwk" });
  return unpadded(Buffer.from(x, "base64url"));
}

/**
 * Signs and stores a notice, then tells the devices through the log and a push. The push carries
 * only the id, not the body.
 */
export function postNotice(backend: Backend, account: Account, draft: NoticeDraft): ServiceNotice {
  account.notices ??= emptyHistory();
  const signed = { ...draft, id: randomUUID(), userId: account.id, createdAt: iso(backend.now()) };
  // With null as the algorithm, Node takes the one that belongs to the key's type. The sequence
  // number is added after signing, so the signature does not cover it.
  const signature = unpadded(
    sign(null, Buffer.from(buildCanonical(signed)), backend.state.secrets.noticeKey),
  );
  const message = { ...signed, seq: newestSeq(account.notices) + 1, signature };
  account.notices.messages.push(message);
  appendUpdate(backend, account, { type: "updateServiceMessage", message });
  pushToAccount(backend, account, { type: "service_message", messageId: message.id });
  return message;
}

export function noticePage(
  { notices = emptyHistory() }: Account,
  { offsetSeq = Number.POSITIVE_INFINITY, limit }: InputOf<"service.getHistory">,
): ServiceHistoryPage {
  const { messages, startSeq, lastReadSeq } = notices;
  // Takes the newest ones before the offset, in ascending order. With 1, 2, 3 and a limit of 2, no
  // offset gives 2 and 3, and an offset of 2 gives 1.
  const page = messages.filter(({ seq }) => seq < offsetSeq).slice(-Math.min(limit, MAX_PAGE_SIZE));
  return { messages: page, startSeq, lastReadSeq };
}

/** The mark only grows, and never beyond the newest notice: it would hide those still to come. */
export function readNotices(backend: Backend, account: Account, upToSeq: number): void {
  const { notices } = account;
  if (!notices) return;
  const maxSeq = Math.min(upToSeq, newestSeq(notices));
  // A mark that does not move forward writes no update, so repeated or late requests stay silent.
  if (maxSeq <= notices.lastReadSeq) return;
  notices.lastReadSeq = maxSeq;
  appendUpdate(backend, account, { type: "updateServiceRead", maxSeq });
}

export function clearNotices(backend: Backend, account: Account): void {
  const { notices } = account;
  if (!notices) return;
  // This must be read before the messages are emptied, or newestSeq would fall back to the old
  // startSeq.
  notices.startSeq = newestSeq(notices);
  notices.messages = [];
  // Cleared notices count as read. The limit in readNotices lets this through, because newestSeq
  // now returns the new startSeq.
  readNotices(backend, account, notices.startSeq);
}
