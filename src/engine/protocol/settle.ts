import type { ProtocolContext } from "./context";
import { finishArrived } from "./receive/incomingChain";

/**
 * Completes when the history on this device has everything that the server had taken from it or queued for it
 * before the call.
 */
export async function settle(context: ProtocolContext): Promise<void> {
  await Promise.allSettled(context.latestSends.values());
  // On the way to this device the answer cannot overtake an envelope.
  await context.channel?.ping();
  await finishArrived(context);
  await Promise.all([context.acks.flushAcks(), context.writer.idle()]);
}
