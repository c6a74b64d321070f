import { createHash, createHmac } from "node:crypto";
import { FRANKING_LABEL } from "../../src/wire/constants";
import { type FrankingProof, REPORT_TEXT_MAX, type ReportEvidenceItem } from "../../src/wire/reports";
import type { Backend } from "../backend";
import { hmac, sameSecret } from "../core/secrets";
import type { Verdict } from "../state/report";

const CHECKED_VERSION = 2;
const LENGTH_PREFIX_BYTES = 4;

/** With the tag the server can later tell, from a report, that this sender did send that commitment here. */
export function frankingTag(
  { state }: Backend,
  commitment: string,
  conversationId: string,
  senderId: string,
) {
  return hmac(state.secrets.frankingKey, JSON.stringify([commitment, conversationId, senderId]), "base64");
}

/** Whether the sender really sent this message into this conversation. */
export function judgeEvidence(
  backend: Backend,
  conversationId: string,
  { msgId, senderId, text, franking }: ReportEvidenceItem,
): Verdict {
  if (franking?.v !== CHECKED_VERSION) return "unchecked";
  const { bodyDigest = "", attachment = "", edit } = franking;
  const proves = ({ key, commitment, tag }: FrankingProof, digest: string, canon: string) =>
    sameSecret(commitment, commitmentTo(key, [FRANKING_LABEL, conversationId, msgId, digest, canon])) &&
    sameSecret(tag, frankingTag(backend, commitment, conversationId, senderId));

  if (!proves(franking, bodyDigest, attachment)) return "forged";
  if (edit && !proves(edit, edit.bodyDigest, "")) return "forged";
  const textDigest = createHash("sha256")
    .update(text ?? "")
    .digest("base64");
  if (textDigest === (edit?.bodyDigest ?? bodyDigest)) return "genuine";
  // A text of this length may have been cut, but it may as well have been made up.
  return text?.length === REPORT_TEXT_MAX ? "unchecked" : "forged";
}

/** Every field stands behind its big-endian length. */
function commitmentTo(key: string, fields: readonly string[]): string {
  const mac = createHmac("sha256", Buffer.from(key, "base64"));
  for (const field of fields) {
    const length = Buffer.alloc(LENGTH_PREFIX_BYTES);
    length.writeUInt32BE(Buffer.byteLength(field));
    mac.update(length).update(field);
  }
  return mac.digest("base64");
}
