import { parseEnvelope } from "../../../content/envelope/parse";
import { type ProtocolContext, sessionOver } from "../context";
import { applyRetroEnvelope } from "./retro";

/** Holds the build that last finished the pass. */
export const REPARSE_BUILD_KEY = "chat.reparse.build";

/**
 * Once for each new build, this parses again the messages that an earlier build stored without understanding.
 * Never fails.
 */
export async function reparseUnsupported(context: ProtocolContext): Promise<void> {
  const { epoch, state } = context;
  try {
    const build = context.appBuild?.();
    if (!build) return;
    const db = await context.db();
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
      if (sessionOver(context, epoch, `перепарсинг ${serverId}`)) return;
      const envelope = parseEnvelope(payload);
      if (!envelope) continue;
      await applyRetroEnvelope(context, epoch, message, envelope);
      if (epoch === context.epoch) await db.clearUnparsedPayload(serverId);
    }
    if (!sessionOver(context, epoch, "перепарсинг: отметка сборки")) await db.setKv(REPARSE_BUILD_KEY, build);
  } catch (error) {
    console.warn("[chat] перепарсинг незнакомых сообщений не удался:", error);
  }
}
