import type { MegolmIndexRecord } from "../../../chatdata/model/bookkeeping";
import type { CommandEnvelope, Envelope } from "../../../content/envelope/envelope";
import { parseEnvelope } from "../../../content/envelope/parse";
import { type FrankingRecord, frankingRecord } from "../../../content/franking/record";
import { storageAdviceFor } from "../../../foundation/errors/storageFailure";
import type { TransportEnvelope } from "../../../wire/hub";
import { isFinalFailure, isWrongSender } from "../../e2ee/errors";
import { decryptGroupPayload } from "../heal/megolm";
import { type Period, serverTimeOf } from "../period";
import { FRANKED_KINDS, isCommandEnvelope, showsCommitted } from "./envelopeContent";

/** Anything that decrypted and is no command. It becomes a row, if only one that says it cannot be shown. */
export interface ReadableEnvelope {
  is: "readable";
  plaintext: string;
  /** Null when this build cannot read the plaintext. */
  inner: Exclude<Envelope, CommandEnvelope> | null;
  franking?: FrankingRecord;
}

export interface OpenedCommand {
  is: "command";
  command: CommandEnvelope;
  franking?: FrankingRecord;
  /** Set for a group's. */
  place?: MegolmIndexRecord;
}

type OpenedEnvelope =
  | ReadableEnvelope
  | OpenedCommand
  | { is: "unfranked" }
  | { is: "forged" }
  | { is: "undecryptable" }
  | { is: "postponed" };

/** Decrypts, parses and checks the franking. Never fails. */
export async function openEnvelope(period: Period, envelope: TransportEnvelope): Promise<OpenedEnvelope> {
  const { id, frankingCommitment: commitment, frankingTag: tag } = envelope;
  let plaintext: string | undefined;
  try {
    const decrypted = await decrypt(period, envelope);
    ({ plaintext } = decrypted);
    const inner = parseEnvelope(plaintext);
    let franking: FrankingRecord | undefined;
    if (inner && FRANKED_KINDS.has(inner.kind)) {
      const opened = await period.e2ee.openFranking(plaintext, commitment);
      if (!opened || !showsCommitted(inner, opened)) return { is: "unfranked" };
      // Of a message that was meant for another chat only a notice shows, which nobody has committed to.
      const isForHere = inner.conversationId === envelope.conversationId;
      if (commitment && tag && isForHere) franking = frankingRecord(opened, commitment, tag);
    }
    if (inner && isCommandEnvelope(inner))
      return { is: "command", command: inner, franking, place: decrypted.place };
    return { is: "readable", plaintext, inner, franking };
  } catch (error) {
    if (isWrongSender(error)) return { is: "forged" };
    console.warn(`[chat] не удалось расшифровать ${id}:`, error);
    const advice = storageAdviceFor(error);
    if (advice) period.sink.storageAdvice(advice);
    // A failure of the storage says nothing about the envelope, which will open at its next turn.
    return { is: plaintext === undefined && !isFinalFailure(error) ? "postponed" : "undecryptable" };
  }
}

async function decrypt(
  period: Period,
  envelope: TransportEnvelope,
): Promise<{ plaintext: string; place?: MegolmIndexRecord }> {
  const { id, conversationId, senderId, senderDeviceId, encryptedPayload: payload } = envelope;
  if (envelope.envelopeKind === "megolm_message") {
    return decryptGroupPayload(period, {
      conversationId,
      senderId,
      payload,
      sentAt: serverTimeOf(period, envelope),
    });
  }
  // Olm opens a message only once. The id keys the journal, which answers a second delivery before the ACK.
  return { plaintext: await period.e2ee.decryptFrom(senderId, senderDeviceId, payload, id) };
}
