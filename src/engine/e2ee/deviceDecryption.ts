import { notActivated } from "./errors";
import { decryptIncoming } from "./olm/sessionSteps";
import { parseOlmPayload } from "./payloads";
import { parseSessionRecord, sessionItem, sessionsWith } from "./store/sessionRecords";
import { ACCOUNT_KEY, type StoredItem, sessionKeyOf } from "./store/storage";
import type { Task } from "./task";

export async function decryptFrom(
  { keyring }: Task,
  senderId: string,
  senderDeviceId: string,
  payload: string,
  envelopeId?: string,
): Promise<string> {
  const { storage, journal } = keyring;
  const remembered = envelopeId ? await journal.find(envelopeId) : undefined;
  if (remembered !== undefined) return remembered;

  const pickleKey = await keyring.unlock();
  const recordKey = sessionKeyOf(senderId, senderDeviceId);
  const [account, record] = await storage.getAll([ACCOUNT_KEY, recordKey]);
  if (!account) throw notActivated();

  const { senderKey, msgType, body } = parseOlmPayload(payload);
  const sessions = sessionsWith(senderKey, parseSessionRecord(record));
  const decrypted = decryptIncoming(pickleKey, account, sessions, senderKey, { type: msgType, body });

  // One write for all three. With the journal alone missing, this message would be lost; with the session
  // alone, its one-time key being spent, all that follow.
  const older = sessions.filter((pickle) => pickle !== decrypted.continues);
  const keyState: StoredItem[] = [sessionItem(recordKey, senderKey, decrypted.sessionPickle, older)];
  if (decrypted.accountPickle !== account) keyState.unshift([ACCOUNT_KEY, decrypted.accountPickle]);
  await (envelopeId ? journal.add(envelopeId, decrypted.plaintext, keyState) : storage.setAll(keyState));
  return decrypted.plaintext;
}
