import { quietly } from "../../../foundation/async/quietly";
import { withDeadline } from "../../../foundation/async/withDeadline";
import { currentStay } from "../../../session/account/stay";
import { HubDisconnectedError } from "../../hub/hubErrors";
import type { Period } from "../period";
import { inLine } from "./line";
import { WAKES_NOBODY } from "./transmit";

/** Whoever deletes a chat on a bad line learns after this long that it cannot be done now. */
const SENT_WAIT_MS = 10_000;

/**
 * For deleting a chat or leaving it, which the server hears of past the line of messages. It has to take for older what
 * was sent before, and for newer what is written from now on.
 */
export async function behindSent(
  period: Period,
  conversationId: string,
  run: () => Promise<unknown>,
): Promise<void> {
  const { sending } = period.outbox;
  const done = currentStay()
    .within(whenSent(period, sending.get(conversationId)))
    .then(run);
  void inLine(sending, conversationId, () => quietly(done));
  await done;
}

async function whenSent({ hub }: Period, ahead: Promise<unknown> | undefined): Promise<void> {
  if (!ahead) return;
  // Without a network this fails at once.
  const sent = hub.whenConnected(WAKES_NOBODY).then(() => Promise.allSettled([ahead]));
  if (!(await withDeadline(sent, SENT_WAIT_MS, undefined))) throw new HubDisconnectedError();
}
