import { encodeTextEnvelope } from "../../src/content/envelope/encode";
import { uuid } from "../../src/platform/random";
import type { Messenger } from "../../tests/support/messengers";

/** For whoever receives them, they are as if she had written them. It is much quicker, since she keeps no rows. */
export async function pourOut(
  { app, conversation }: Messenger,
  chat: string,
  bodies: readonly string[],
): Promise<void> {
  for (const body of bodies) {
    const id = uuid();
    const envelope = encodeTextEnvelope(chat, { body }, id);
    await app.sendPreparedEnvelope(chat, conversation(chat)?.peerUserId, id, envelope);
  }
}
