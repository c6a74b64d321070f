import { toBase64 } from "../../../platform/base64";
import { randomBytes } from "../../../platform/random";
import type { Period } from "../period";

const STORED_AS = "chat.frankingSecret";
const SECRET_BYTES = 32;

/**
 * What makes the franking of a message the same at each attempt, after a restart too: by its commitment the server
 * knows a message that it has taken before.
 */
export function frankingSecret(period: Period): Promise<string> {
  period.outbox.frankingSecret ??= readOrCreate(period);
  return period.outbox.frankingSecret;
}

/** A secret that cannot be stored lasts for as long as the chat runs. */
async function readOrCreate({ db }: Period): Promise<string> {
  const created = toBase64(randomBytes(SECRET_BYTES));
  try {
    const stored = await db.getKv(STORED_AS);
    if (stored) return stored;
    await db.setKv(STORED_AS, created);
  } catch (error) {
    console.warn("[chat] секрет франкинга не прочитан или не записан:", error);
  }
  return created;
}
