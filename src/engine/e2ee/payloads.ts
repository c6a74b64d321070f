import { isRecord, type JsonRecord, parseJson } from "../../foundation/json";
import { toText } from "../../foundation/toText";
import { E2eeError, malformedPayload } from "./errors";

export const OLM_ALGORITHM = "olm.v1";
export const MEGOLM_ALGORITHM = "megolm.v1";

/** What one device sends to another. */
export interface OlmPayload {
  algorithm: typeof OLM_ALGORITHM;
  /** The sending device's identity key. */
  senderKey: string;
  /** 0 until the sender has had an answer: such a message can start the session. Then 1. */
  msgType: number;
  body: string;
}

/** What one device sends to a group. */
export interface MegolmPayload {
  algorithm: typeof MEGOLM_ALGORITHM;
  senderKey: string;
  sessionId: string;
  body: string;
}

export function parseOlmPayload(text: string): OlmPayload {
  const { senderKey, msgType, body } = fieldsOf(text, OLM_ALGORITHM);
  if (typeof senderKey !== "string" || typeof msgType !== "number" || typeof body !== "string") {
    throw malformedPayload();
  }
  return { algorithm: OLM_ALGORITHM, senderKey, msgType, body };
}

export function parseMegolmPayload(text: string): MegolmPayload {
  const { senderKey, sessionId, body } = fieldsOf(text, MEGOLM_ALGORITHM);
  if (typeof senderKey !== "string" || typeof sessionId !== "string" || typeof body !== "string") {
    throw malformedPayload();
  }
  return { algorithm: MEGOLM_ALGORITHM, senderKey, sessionId, body };
}

function fieldsOf(text: string, algorithm: string): JsonRecord {
  const fields = parseJson(text);
  if (!isRecord(fields)) throw malformedPayload();
  if (fields.algorithm === algorithm) return fields;
  throw new E2eeError("UNKNOWN_ALGORITHM", `e2ee: неизвестный алгоритм ${toText(fields.algorithm)}`);
}
