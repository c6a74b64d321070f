import type { ChatMessage } from "../../../chatdata/model/message";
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
  const unsent = quietly(period.writer.enqueue("readSending", (db) => db.getSendingMessages(conversationId)));
  const done = currentStay()
    .within(whenSent(period, sending.get(conversationId)))
    .then(run)
    .then(async () => giveUp(period, (await unsent) ?? []));
  void inLine(sending, conversationId, () => quietly(done));
  await done;
}

/** The photos of an album join the line one by one, so of what was there before, some may still wait behind this work. */
async function giveUp({ outbox, writer }: Period, messages: readonly ChatMessage[]): Promise<void> {
  for (const { msgId } of messages) outbox.cancelledSends.add(msgId);
  await Promise.all(messages.map((message) => quietly(writer.removeMessage(message))));
}

async function whenSent({ hub }: Period, ahead: Promise<unknown> | undefined): Promise<void> {
  if (!ahead) return;
  // Without a network this fails at once.
  const sent = hub.whenConnected(WAKES_NOBODY).then(() => Promise.allSettled([ahead]));
  if (!(await withDeadline(sent, SENT_WAIT_MS, undefined))) throw new HubDisconnectedError();
}
