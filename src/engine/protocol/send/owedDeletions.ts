import type { ChatMessage } from "../../../chatdata/model/message";
import { encodeDeleteEnvelope } from "../../../content/envelope/encode";
import { ApiErrorCode, errorCodeOf } from "../../../foundation/errors/errorBody";
import { isRefused } from "../../../session/transport/untilAnswered";
import type { Period } from "../period";
import { isChatDeleted } from "../refusals";
import { sendCommand, WAKES_NOBODY } from "./transmit";

export const debtOf = ({ conversationId, msgId }: ChatMessage) => `${conversationId} ${msgId}`;

/**
 * Deletes a cancelled message for those who have got it; the others ignore that. Its own row goes first, in case the app
 * was closed before: sent again from there, the message would be deleted wherever it arrives.
 */
export async function payDeletion(period: Period, debt: string): Promise<void> {
  const [conversationId = "", msgId = ""] = debt.split(" ");
  await period.writer.removeMessage({ conversationId, senderId: period.state.myUserId(), msgId });
  await period.state.ensureHydrated();
  const route = { conversationId, peerUserId: period.state.conversation(conversationId)?.peerUserId };
  try {
    await sendCommand(period, route, encodeDeleteEnvelope(conversationId, msgId), WAKES_NOBODY);
  } catch (error) {
    const isFinal = isRefused(error) && errorCodeOf(error) !== ApiErrorCode.FloodWait;
    if (!isFinal && !isChatDeleted(error)) throw error;
  }
}
