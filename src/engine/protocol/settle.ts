import type { Period } from "./period";
import { finishArrived } from "./receive/incomingChain";

/**
 * Completes when the history on this device has everything that the server had taken from it or queued for it
 * before the call.
 */
export async function settle(period: Period): Promise<void> {
  const { sending, latestSends } = period.outbox;
  await Promise.allSettled([...sending.values(), ...latestSends.values()]);
  // On the way to this device the answer cannot overtake an envelope.
  if (period.isRunning()) await period.hub.ping();
  await finishArrived(period);
  await Promise.all([period.acks.flushAcks(), period.writer.idle()]);
}
