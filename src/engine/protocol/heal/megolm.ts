import type { MegolmIndexRecord, UndecryptableRow } from "../../../chatdata/model/bookkeeping";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { fromBase64 } from "../../../platform/base64";
import { parseMegolmPayload } from "../../e2ee/payloads";
import type { Period } from "../period";

/** A megolm message begins with its version and the tag of its index field; the index follows as a varint. */
const MESSAGE_VERSION = 3;
const INDEX_TAG = 8;
const MAX_VARINT_BYTES = 5;
const HEAD_CHARS = 12;

interface OpenedGroupMessage {
  plaintext: string;
  /** Where it stands in its session. */
  place: MegolmIndexRecord;
}

type GroupMessage = Pick<UndecryptableRow, "conversationId" | "senderId" | "payload" | "sentAt">;

/** Fails when the group session is missing, starts after this message, or is not the sender's. */
export async function decryptGroupPayload(
  period: Period,
  { conversationId, senderId, payload, sentAt }: GroupMessage,
): Promise<OpenedGroupMessage> {
  const { senderKey, sessionId, body } = parseMegolmPayload(payload);
  // Every member sees the ciphertexts of the others, and could send one again under their own name.
  await period.e2ee.checkKeyOwner(senderKey, senderId);
  const opened = await period.e2ee.decryptGroupWithIndex(conversationId, senderKey, sessionId, body);
  const place = { conversationId, senderKey, sessionId, index: opened.messageIndex, sentAt };
  noteMegolmIndex(period, place);
  return { plaintext: opened.plaintext, place };
}

/**
 * Megolm opens a message any number of times, so an old edit could be sent once more, and undo a newer one. Therefore a
 * command counts from the time at which its message was there first.
 */
export async function firstSentAt(period: Period, place: MegolmIndexRecord): Promise<number> {
  recordSeenIndexes(period);
  return Math.min(place.sentAt, (await period.db.megolmIndexSentAt(place)) ?? place.sentAt);
}

/** These records decide later from which index a member who asks for the key may have it. */
export function noteMegolmIndex({ heal }: Period, record: MegolmIndexRecord): void {
  heal.seenIndexes.push(record);
}

/** Stores what has been noted, in the background. */
export function recordSeenIndexes({ db, heal }: Period): void {
  const records = heal.seenIndexes.splice(0);
  if (records.length === 0) return;
  bestEffort(db.recordMegolmIndexes(records), "[heal] индекс сессии не записан:");
}

/** The index of a message within its session, which can be read without the key. */
export function megolmMessageIndex(body: string): number | undefined {
  const head = body.slice(0, HEAD_CHARS);
  if (!/^[A-Za-z0-9+/]+$/.test(head)) return undefined;
  // One character beyond whole groups of four holds no byte, and the decoder refuses it.
  const [version, tag, ...varint] = fromBase64(head.length % 4 === 1 ? head.slice(0, -1) : head);
  if (version !== MESSAGE_VERSION || tag !== INDEX_TAG) return undefined;
  let index = 0;
  for (const [position, byte] of varint.slice(0, MAX_VARINT_BYTES).entries()) {
    index += (byte & 0x7f) * 2 ** (7 * position);
    if (byte < 0x80) return index;
  }
  return undefined;
}
