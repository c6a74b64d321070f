import { parseEnvelope } from "../../../content/envelope/parse";
import type { Period } from "../period";
import { applyRetroEnvelope } from "./retro";

/** Holds the build that last finished the pass. */
export const REPARSE_BUILD_KEY = "chat.reparse.build";

/**
 * Once for each new build, this parses again the messages that an earlier build stored without understanding.
 * Never fails.
 */
export async function reparseUnsupported(period: Period): Promise<void> {
  const { db, state, appBuild } = period;
  try {
    const build = appBuild?.();
    if (!build) return;
    if ((await db.getKv(REPARSE_BUILD_KEY)) === build) return;
    const messages = await db.getUnparsedMessages();
    if (messages.length > 0) {
      console.log(`[chat] новая сборка ${build} — перечитываю ${messages.length} сообщений незнакомого вида`);
    }

    const loaded = new Set<string>();
    for (const message of messages) {
      const { conversationId, serverId, payload } = message;
      if (!loaded.has(conversationId)) await state.ensureThreadLoaded(conversationId);
      loaded.add(conversationId);
      if (!parseEnvelope(payload)) continue;
      await applyRetroEnvelope(period, message, payload);
      await db.clearUnparsedPayload(serverId);
    }
    await db.setKv(REPARSE_BUILD_KEY, build);
  } catch (error) {
    console.warn("[chat] перепарсинг незнакомых сообщений не удался:", error);
  }
}
