/*
 * Opens Olm messages from other devices, either a single one that is asked for or a batch in
 * advance. Both ways first look in the journal, then let `decrypt` put the new account, session
 * and key owner into a draft, and finally store that draft together with the plaintext. Since
 * opening a message changes the session, later messages of a batch must read the same draft as the
 * earlier ones.
 */
import { yieldIfBusy } from "../../foundation/async/yieldIfBusy";
import { notActivated, wrongSender } from "./errors";
import { decryptIncoming } from "./olm/sessionSteps";
import { parseOlmPayload } from "./payloads";
import { createDraft, type Draft } from "./store/draft";
import { afterReading, parseSessionRecord, sessionItem, sessionsWith } from "./store/sessionRecords";
import { ACCOUNT_KEY, ownerKeyOf, RETURNED_KEY, sessionKeyOf } from "./store/storage";
import type { Task } from "./task";
import type { OlmEnvelope } from "./types";

// Journal, account and session are stored in one write. Without the journal the message would be lost. Without
// the session all following messages would be, since its one-time key is spent.

export async function decryptFrom(
  task: Task,
  senderId: string,
  senderDeviceId: string,
  encryptedPayload: string,
  envelopeId?: string,
): Promise<string> {
  const { storage, journal } = task.keyring;
  let journalFailure: unknown;
  const remembered = envelopeId
    ? await journal.find(envelopeId).catch((error) => {
        console.warn("[e2ee] журнал расшифровки недоступен:", error);
        journalFailure = error;
        return undefined;
      })
    : undefined;
  // Compares with `undefined`, so that an empty plaintext counts as remembered too.
  if (remembered !== undefined) return remembered;

  const draft = createDraft(storage);
  const envelope = { senderId, senderDeviceId, encryptedPayload };
  const plaintext = await decrypt(task, draft, envelope).catch((error) => {
    // The envelope may have been opened before, and then the journal has it once that can be read.
    throw journalFailure ?? error;
  });
  if (envelopeId) await journal.add(new Map([[envelopeId, plaintext]]), draft.changes());
  else await storage.setAll(draft.changes());
  return plaintext;
}

export async function decryptAhead(task: Task, envelopes: readonly OlmEnvelope[]): Promise<void> {
  const { storage, journal } = task.keyring;
  const draft = createDraft(storage);
  const plaintexts = new Map<string, string>();
  for (const envelope of envelopes) {
    // An envelope that occurs twice or is in the journal already is skipped: its keys are spent,
    // and a second attempt would fail and end the batch.
    if (plaintexts.has(envelope.id) || (await journal.find(envelope.id)) !== undefined) continue;
    await yieldIfBusy();
    const plaintext = await decrypt(task, draft, envelope).catch(() => undefined);
    // Keeps what was opened before the failure: if the third of five fails, two are stored and the
    // rest stay unopened.
    if (plaintext === undefined) break;
    plaintexts.set(envelope.id, plaintext);
  }
  if (plaintexts.size > 0) await journal.add(plaintexts, draft.changes());
}

/** A failure leaves the draft as it was. */
async function decrypt(
  { keyring, directory }: Task,
  draft: Draft,
  envelope: Omit<OlmEnvelope, "id">,
): Promise<string> {
  const pickleKey = await keyring.unlock();
  const { senderId, senderDeviceId, encryptedPayload } = envelope;
  const { senderKey, msgType, body } = parseOlmPayload(encryptedPayload);
  const recordKey = sessionKeyOf(senderId, senderDeviceId);
  const keys = [ACCOUNT_KEY, recordKey, ownerKeyOf(senderKey), RETURNED_KEY];
  const [account, record, owner, returned] = await draft.getAll(keys);
  if (!account) throw notActivated();
  // A key on record as another user's is accepted only if the directory lists it for this sender
  // as well. This is settled before the draft changes.
  if (owner && owner !== senderId && !(await directory.hasKey(senderId, senderKey))) throw wrongSender();

  const sessions = sessionsWith(senderKey, parseSessionRecord(record));
  const pickles = [...sessions.inUse, ...sessions.retired];
  const decrypted = decryptIncoming(pickleKey, account, pickles, senderKey, { type: msgType, body });
  const { sessionPickle, continues } = decrypted;
  const read = afterReading(sessions, sessionPickle, Boolean(returned), continues);
  // The draft is set only once the decryption has succeeded, so a batch can still store it after a
  // later envelope fails.
  draft.set(ACCOUNT_KEY, decrypted.accountPickle);
  draft.set(...sessionItem(recordKey, senderKey, read));
  draft.set(ownerKeyOf(senderKey), senderId);
  return decrypted.plaintext;
}
